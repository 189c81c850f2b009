declare global {
  /** The browser's own, which its types don't know yet. */
  class MediaStreamTrackProcessor<Frame extends VideoFrame | AudioData = VideoFrame> {
    constructor(init: { track: MediaStreamTrack; maxBufferSize?: number });
    readonly readable: ReadableStream<Frame>;
  }
  class MediaStreamTrackGenerator extends MediaStreamTrack {
    constructor(init: { kind: 'video' });
    readonly writable: WritableStream<VideoFrame>;
  }
}

/**
 * Each source counts from its own start, and a connection drops what seems older than the last frame: cameras and screens
 * that take turns need one clock, that of the phone's page. Takes the frame over.
 */
export function stampFrame(frame: VideoFrame): VideoFrame {
  const stamped = new VideoFrame(frame, { timestamp: Math.round(window.parent.performance.now() * 1000) });
  frame.close();
  return stamped;
}

import type { WindowSize } from '../../src/platform/app';
import { stampFrame } from '../run/media/browser/trackFrames';
import type { ScreenPicture } from '../system/ScreenCapture';

declare global {
  /** The browser's own, which its types don't know yet. */
  class CropTarget {
    static fromElement(element: Element): Promise<CropTarget>;
  }
}
type CroppedTrack = MediaStreamTrack & { cropTo(target: CropTarget): Promise<void> };

/** A picture that stands still is sent again, so that whoever looks knows that it is still there. */
const REPEAT_AFTER_MS = 1000;
const FRAMES_A_SECOND = 15;

/** The part of this page on which the phone is drawn, and nothing around it. */
async function captureElement(selector: string): Promise<MediaStreamTrack> {
  const target = await CropTarget.fromElement(document.querySelector(selector)!);
  const stream = await navigator.mediaDevices.getDisplayMedia({
    video: { frameRate: { max: FRAMES_A_SECOND } },
    preferCurrentTab: true,
  } as DisplayMediaStreamOptions);
  const [track] = stream.getVideoTracks() as [CroppedTrack];
  try {
    await track.cropTo(target);
    return track;
  } catch (error) {
    track.stop(); // another window was chosen: that is not the phone's
    throw error;
  }
}

const canvas = new OffscreenCanvas(1, 1);
const brush = canvas.getContext('2d', { willReadFrequently: true })!;

/** Frames of a cropped track remember that, and no other track takes them. */
function repaint(frame: VideoFrame): VideoFrame {
  const { displayHeight: height, displayWidth: width, timestamp } = frame;
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  brush.drawImage(frame, 0, 0);
  frame.close();
  return new VideoFrame(canvas, { timestamp });
}

export function captureScreen(sizeOfPhone: () => WindowSize, stopped: () => void): ScreenPicture {
  const picture = new MediaStreamTrackGenerator({ kind: 'video' });
  const writer = picture.writable.getWriter();
  const stop = picture.stop.bind(picture);
  let source: MediaStreamTrack | null = null;
  let last: VideoFrame | null = null;
  let lastAt = 0;
  let repeating: ReturnType<typeof setInterval> | undefined;

  function close(): void {
    clearInterval(repeating);
    source?.stop();
    last?.close();
    last = null;
    stop();
  }
  async function write(frame: VideoFrame): Promise<void> {
    last?.close();
    last = frame.clone();
    lastAt = performance.now();
    await writer.write(stampFrame(frame));
  }
  function repeat(): void {
    const stillFor = performance.now() - lastAt;
    if (!last || stillFor < REPEAT_AFTER_MS) return;
    void write(last.clone()).catch(() => undefined);
  }
  async function run(track: MediaStreamTrack): Promise<void> {
    const frames = new MediaStreamTrackProcessor({ track }).readable.getReader();
    for (;;) {
      const { done, value: frame } = await frames.read();
      if (done) return;
      if (picture.readyState === 'live') await write(repaint(frame));
      else frame.close();
    }
  }

  Object.assign(picture, {
    // Of the phone, however large it is drawn on this page.
    getSettings: () => ({ ...sizeOfPhone(), frameRate: FRAMES_A_SECOND }),
    stop() {
      close();
      stopped();
    },
  });
  return {
    stream: new MediaStream([picture]),
    async show() {
      const track = await captureElement('.screen');
      if (picture.readyState === 'ended') return track.stop();
      source = track;
      track.addEventListener('ended', stopped); // by the browser's own button
      repeating = setInterval(repeat, REPEAT_AFTER_MS / 2);
      run(track).catch((error: unknown) => {
        if (picture.readyState === 'live') console.warn('The screen is no longer captured:', error);
      });
    },
    end() {
      if (picture.readyState === 'ended') return;
      close();
      picture.dispatchEvent(new Event('ended'));
    },
  };
}

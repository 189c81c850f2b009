import { SAMPLE_RATE } from './bands';
import { OggOpus } from './oggOpus';
import { soundHead } from './soundHead';

const BITS_A_SECOND = 32_000;

/** Pieces of 10 ms that wait while the page is busy: what doesn't fit is lost. */
const WAITING_PIECES = 3000;

/** After the end, for what still waits. */
const CATCHES_UP_WITHIN_MS = 1000;

/** Answers the whole file once the recording is over, which has heard so much. */
export type Encoding = (heardMs: number) => Promise<Uint8Array>;

/** The browser's own recorder writes no such files. */
export function encodeOgg(track: MediaStreamTrack): Encoding {
  let file: OggOpus | null = null;
  const encoder = new AudioEncoder({
    output(chunk, metadata) {
      const head = metadata?.decoderConfig?.description;
      if (!file && head) file = new OggOpus(new Uint8Array(bufferOf(head)), Date.now() >>> 0);
      const packet = new Uint8Array(chunk.byteLength);
      chunk.copyTo(packet);
      file?.add(packet, chunk.duration ?? 20_000);
    },
    error: (error) => console.error('The recording cannot be encoded:', error),
  });
  encoder.configure({ codec: 'opus', sampleRate: SAMPLE_RATE, numberOfChannels: 1, bitrate: BITS_A_SECOND });
  const source = new MediaStreamTrackProcessor<AudioData>({ track, maxBufferSize: WAITING_PIECES });
  const sound = source.readable.getReader();
  let [readMs, wantedMs] = [0, Number.POSITIVE_INFINITY];
  const reading = (async () => {
    while (readMs < wantedMs) {
      const { done, value } = await sound.read();
      if (done) return;
      encoder.encode(value);
      readMs += value.duration / 1000;
      value.close();
    }
  })();
  return async (heardMs) => {
    // A page that was busy has not read all of it yet.
    wantedMs = heardMs;
    await Promise.race([reading, new Promise((late) => setTimeout(late, CATCHES_UP_WITHIN_MS))]);
    await sound.cancel();
    await reading;
    await encoder.flush();
    encoder.close();
    if (!file) throw new Error('Nothing was recorded');
    return file.finish();
  };
}

export function encodeMp4(track: MediaStreamTrack): () => Promise<Uint8Array> {
  const recorder = new MediaRecorder(new MediaStream([track]), {
    mimeType: 'audio/mp4;codecs=opus',
    audioBitsPerSecond: BITS_A_SECOND,
  });
  const pieces: Blob[] = [];
  recorder.addEventListener('dataavailable', ({ data }) => pieces.push(data));
  recorder.start();
  return async () => {
    const stopped = new Promise((done) => recorder.addEventListener('stop', done, { once: true }));
    recorder.stop();
    await stopped;
    return soundHead(new Uint8Array(await new Blob(pieces).arrayBuffer()));
  };
}

const bufferOf = (source: AllowSharedBufferSource): ArrayBuffer =>
  (ArrayBuffer.isView(source)
    ? source.buffer.slice(source.byteOffset, source.byteOffset + source.byteLength)
    : source) as ArrayBuffer;

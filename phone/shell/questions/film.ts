const TYPE = 'video/mp4';

/** What a canvas shows and the microphone hears, until the answered function is called. Without one, films are silent. */
export async function film(canvas: HTMLCanvasElement): Promise<() => Promise<Blob>> {
  const sound = await navigator.mediaDevices?.getUserMedia({ audio: true }).catch(() => null);
  const stream = new MediaStream([...canvas.captureStream(25).getTracks(), ...(sound?.getTracks() ?? [])]);
  const recorder = new MediaRecorder(stream, { mimeType: TYPE });
  const pieces: Blob[] = [];
  recorder.addEventListener('dataavailable', ({ data }) => pieces.push(data));
  recorder.start();
  return async () => {
    const stopped = new Promise((over) => recorder.addEventListener('stop', over, { once: true }));
    recorder.stop();
    await stopped;
    for (const track of stream.getTracks()) track.stop();
    return new Blob(pieces, { type: TYPE });
  };
}

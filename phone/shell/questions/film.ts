const TYPE = 'video/mp4';

/** Ends the film: null when it was too short for a picture. */
export type EndFilm = () => Promise<Blob | null>;

/** What a canvas shows and the microphone hears, until the answered function is called. Without one, films are silent. */
export async function film(canvas: HTMLCanvasElement): Promise<EndFilm> {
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
    const whole = new Blob(pieces, { type: TYPE });
    return (await hasPicture(whole)) ? whole : null;
  };
}

function hasPicture(whole: Blob): Promise<boolean> {
  const video = document.createElement('video');
  const url = URL.createObjectURL(whole);
  const answer = new Promise<boolean>((known) => {
    video.addEventListener('loadeddata', () => known(true));
    video.addEventListener('error', () => known(false));
  });
  video.src = url;
  return answer.finally(() => URL.revokeObjectURL(url));
}

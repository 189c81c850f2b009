import { type ReactElement, type SyntheticEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { FileButton } from '../FileButton';
import type { QuestionProps } from './QuestionProps';
import { readQr } from './readQr';
import { Sheet } from './Sheet';

const LOOK_EVERY_MS = 250;

export function QrSheet({ answer }: QuestionProps<'qr'>): ReactElement {
  const video = useRef<HTMLVideoElement>(null);
  const [note, setNote] = useState('Hold a code before the camera.');
  const [typed, type] = useState('');

  const found = useEffectEvent(answer);
  useEffect(() => {
    const over = new AbortController();
    watchCamera(video.current!, over.signal, (text) => found(text)).catch(() => setNote('No camera here.'));
    return () => over.abort();
  }, []);

  const readPicture = async (picture: Blob): Promise<void> => {
    const text = await createImageBitmap(picture)
      .then(readQr)
      .catch(() => null);
    if (text) answer(text);
    else setNote('No code in that picture.');
  };
  const take = (event: SyntheticEvent): void => {
    event.preventDefault();
    if (typed.trim()) answer(typed.trim());
  };
  return (
    <Sheet title="Scan a QR code" cancel={() => answer(null)}>
      <video ref={video} muted playsInline aria-label="What the camera sees" />
      <p role="status">{note}</p>
      <FileButton accept="image/*" multiple={false} give={([picture]) => void readPicture(picture!.content as Blob)}>
        Read it from a picture
      </FileButton>
      <form onSubmit={take}>
        <input
          value={typed}
          onChange={(event) => type(event.target.value)}
          aria-label="The code's text"
          placeholder="…or type what it says"
        />
        <button type="submit">Take</button>
      </form>
    </Sheet>
  );
}

async function watchCamera(video: HTMLVideoElement, over: AbortSignal, found: (text: string) => void): Promise<void> {
  const camera = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });
  const stop = (): void => camera.getTracks().forEach((track) => track.stop());
  if (over.aborted) return stop();
  over.addEventListener('abort', stop);
  video.srcObject = camera;
  await video.play();
  while (!over.aborted) {
    const text = await readQr(video);
    if (text && !over.aborted) return found(text);
    await new Promise((look) => setTimeout(look, LOOK_EVERY_MS));
  }
}

import { type ReactElement, useEffect, useRef, useState } from 'react';
import { drawTestPicture } from './drawTestPicture';
import { type EndFilm, film } from './film';
import type { QuestionProps } from './QuestionProps';

const pad = (part: number): string => String(part).padStart(2, '0');
const stamp = (taken: Date): string => [taken.getHours(), taken.getMinutes(), taken.getSeconds()].map(pad).join('');

export function CameraSheet({ answer, asked }: QuestionProps<'camera'>): ReactElement {
  const canvas = useRef<HTMLCanvasElement>(null);
  const filming = useRef<Promise<EndFilm> | null>(null);
  const [isFilming, setFilming] = useState(false);
  useEffect(() => {
    const draw = (): void => drawTestPicture(canvas.current!, new Date());
    const drawing = setInterval(draw, isFilming ? 100 : 1000);
    draw();
    return () => clearInterval(drawing);
  }, [isFilming]);
  useEffect(() => () => void filming.current?.then((stop) => stop()), []);
  const take = (): void => {
    const { width, height } = canvas.current!;
    canvas.current!.toBlob(
      (content) =>
        answer(content && { name: `IMG_${stamp(new Date())}.jpg`, type: 'image/jpeg', content, width, height }),
      'image/jpeg',
    );
  };
  const toggleFilm = async (): Promise<void> => {
    const running = filming.current;
    if (!running) {
      filming.current = film(canvas.current!);
      return setFilming(true);
    }
    filming.current = null;
    setFilming(false);
    const content = await (await running)();
    if (content) answer({ name: `VID_${stamp(new Date())}.mp4`, type: 'video/mp4', content });
  };
  return (
    <div className="camera" role="dialog" aria-modal="true" aria-label="Camera">
      <canvas ref={canvas} role="img" aria-label="What the camera sees" />
      <div>
        <button type="button" onClick={() => answer(null)}>
          Cancel
        </button>
        <button type="button" className="shutter" aria-label="Take photo" disabled={isFilming} onClick={take} />
        {asked.mediaType === 'photo' ? (
          <span />
        ) : (
          <button type="button" onClick={() => void toggleFilm()}>
            {isFilming ? 'Stop filming' : 'Film'}
          </button>
        )}
      </div>
    </div>
  );
}

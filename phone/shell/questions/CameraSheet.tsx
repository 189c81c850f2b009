import { type ReactElement, useEffect, useRef } from 'react';
import { drawTestPicture } from './drawTestPicture';
import type { QuestionProps } from './QuestionProps';

const pad = (part: number): string => String(part).padStart(2, '0');
const nameFor = (taken: Date): string =>
  `IMG_${[taken.getHours(), taken.getMinutes(), taken.getSeconds()].map(pad).join('')}.jpg`;

export function CameraSheet({ answer }: QuestionProps<'camera'>): ReactElement {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const draw = (): void => drawTestPicture(canvas.current!, new Date());
    const drawing = setInterval(draw, 1000);
    draw();
    return () => clearInterval(drawing);
  }, []);
  const take = (): void => {
    const { width, height } = canvas.current!;
    canvas.current!.toBlob(
      (content) => answer(content && { name: nameFor(new Date()), type: 'image/jpeg', content, width, height }),
      'image/jpeg',
    );
  };
  return (
    <div className="camera" role="dialog" aria-modal="true" aria-label="Camera">
      <canvas ref={canvas} role="img" aria-label="What the camera sees" />
      <div>
        <button type="button" onClick={() => answer(null)}>
          Cancel
        </button>
        <button type="button" className="shutter" aria-label="Take photo" onClick={take} />
        <span />
      </div>
    </div>
  );
}

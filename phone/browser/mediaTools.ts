import type { Ground } from '../Ground';
import type { Content } from '../storage/Folder';

type Size = { width: number; height: number };
type Drawable = ImageBitmap | HTMLVideoElement;

const within = ({ width, height }: Size, maxWidth = Infinity, maxHeight = Infinity): Size => {
  const scale = Math.min(1, maxWidth / width, maxHeight / height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
};

const asBlob = (content: Content, type: string): Blob =>
  content instanceof Blob ? content : new Blob([content as Uint8Array<ArrayBuffer>], { type });

function draw(picture: Drawable, { width, height }: Size, type: string, quality?: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')!.drawImage(picture, 0, 0, width, height);
  return canvas.convertToBlob({ type, ...(quality === undefined ? {} : { quality }) });
}

/** A video that can be measured and drawn, for as long as `use` takes. */
async function withVideo<Answer>(video: Blob, use: (video: HTMLVideoElement) => Promise<Answer>): Promise<Answer> {
  const view = document.createElement('video');
  view.muted = true;
  view.src = URL.createObjectURL(video);
  try {
    await new Promise((ready, failed) => {
      view.onloadeddata = ready;
      view.onerror = () => failed(new Error(view.error?.message ?? 'This video does not play here'));
    });
    return await use(view);
  } finally {
    URL.revokeObjectURL(view.src);
    view.removeAttribute('src');
  }
}

/** Photos get the measures the app asks for. A GIF drawn anew would stand still, and what can't be drawn stays as it is. */
export const fitMedia: Ground['fitMedia'] = async (file, { includeBase64, maxWidth, maxHeight, quality }) => {
  const blob = asBlob(file.content, file.type);
  if (file.type.startsWith('video/')) {
    const measures = withVideo(blob, async ({ videoWidth: width, videoHeight: height, duration }) => ({
      width,
      height,
      duration,
    }));
    return { ...file, ...(await measures.catch(() => ({}))) };
  }
  const picture = await createImageBitmap(blob).catch(() => null);
  if (!picture) return file;
  const size = within(picture, maxWidth, maxHeight);
  const isKept = file.type === 'image/gif' || (size.width === picture.width && quality === undefined);
  if (isKept) return { ...file, width: picture.width, height: picture.height };
  // Whoever takes a picture's bytes into the hand reads the two formats that everybody reads.
  const type = includeBase64 && file.type !== 'image/jpeg' ? 'image/png' : file.type;
  const name = type === file.type ? file.name : `${file.name.replace(/\.[^.]*$/, '')}.png`;
  return { ...file, ...size, name, type, content: await draw(picture, size, type, quality) };
};

export const takeStill: Ground['takeStill'] = (video, { timeMs, maxWidth, maxHeight, type }) =>
  withVideo(asBlob(video, 'video/mp4'), async (view) => {
    const size = within({ width: view.videoWidth, height: view.videoHeight }, maxWidth, maxHeight);
    await new Promise((there) => {
      view.onseeked = there;
      view.currentTime = Math.min(timeMs / 1000, view.duration);
    });
    return draw(view, size, type);
  });

import type { ImageSize } from '../../src/platform/images';

export interface ShrinkJob {
  bytes: Uint8Array<ArrayBuffer>;
  longestEdge: number;
}
export type ShrinkAnswer = (ImageSize & { bytes: Uint8Array<ArrayBuffer> }) | { error: string };

const JPEG_QUALITY = 0.85;

/** JPEG for photos; a drawing that may be transparent keeps its format. */
function formatLike(bytes: Uint8Array): string {
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, 12));
  if (head.startsWith('\x89PNG')) return 'image/png';
  return head.startsWith('RIFF') && head.endsWith('WEBP') ? 'image/webp' : 'image/jpeg';
}

async function shrink({ bytes, longestEdge }: ShrinkJob): Promise<ShrinkAnswer> {
  const picture = await createImageBitmap(new Blob([bytes]), { imageOrientation: 'from-image' });
  const scale = Math.min(1, longestEdge / Math.max(picture.width, picture.height));
  const width = Math.max(1, Math.round(picture.width * scale));
  const height = Math.max(1, Math.round(picture.height * scale));
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d')!;
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, 0, 0, width, height);
  picture.close();
  const drawn = await canvas.convertToBlob({ type: formatLike(bytes), quality: JPEG_QUALITY });
  return { width, height, bytes: new Uint8Array(await drawn.arrayBuffer()) };
}

onmessage = async ({ data }: MessageEvent<ShrinkJob>): Promise<void> => {
  const answer = await shrink(data).catch((error: Error): ShrinkAnswer => ({ error: error.message }));
  postMessage(answer, { transfer: 'bytes' in answer ? [answer.bytes.buffer] : [] });
};

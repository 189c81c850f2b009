/** Enough to read a code that fills the picture, and quick. */
const LONGEST_EDGE = 800;

/** The text of the QR code in a picture, or null. */
export async function readQr(picture: HTMLVideoElement | ImageBitmap): Promise<string | null> {
  const { default: findCode } = await import('jsqr');
  const [fullWidth, fullHeight] =
    picture instanceof ImageBitmap ? [picture.width, picture.height] : [picture.videoWidth, picture.videoHeight];
  if (!fullWidth || !fullHeight) return null;
  const scale = Math.min(1, LONGEST_EDGE / Math.max(fullWidth, fullHeight));
  const width = Math.round(fullWidth * scale);
  const height = Math.round(fullHeight * scale);
  const pen = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  pen.drawImage(picture, 0, 0, width, height);
  return findCode(pen.getImageData(0, 0, width, height).data, width, height)?.data || null;
}

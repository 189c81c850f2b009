const SIZE = 20;

/** A phone has emojis; many a computer has no font for them, and would show boxes. */
export async function provideEmojis(): Promise<void> {
  if (!drawsEmojis()) await import('./emojiFont');
}

/** Emojis are the only letters that come in colours of their own. */
function drawsEmojis(): boolean {
  const pen = new OffscreenCanvas(SIZE, SIZE).getContext('2d', { willReadFrequently: true })!;
  pen.font = `${SIZE}px sans-serif`;
  pen.fillText('😀', 0, SIZE * 0.8);
  const { data } = pen.getImageData(0, 0, SIZE, SIZE);
  return data.some((red, place) => place % 4 === 0 && red !== data[place + 1]);
}

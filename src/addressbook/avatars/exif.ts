const ORIENTATION = 274;
const ENTRY_BYTES = 12;
const SHORTEST_BLOCK = 14;
/** The header may stand this far into the block. */
const LATEST_HEADER = 8;

/** How a photo has to be turned, from 1 (not at all) to 8, as its camera has noted it. */
export function exifOrientation(block: Uint8Array | null | undefined): number {
  if (!block || block.length < SHORTEST_BLOCK) return 1;
  const header = findHeader(block);
  if (!header) return 1;
  const { at, isLittle } = header;
  /** What lies beyond the end reads as 0. */
  const numberAt = (place: number, bytes: number): number => {
    let value = 0;
    for (let index = 0; index < bytes; index += 1)
      value = value * 256 + (block[isLittle ? place + bytes - 1 - index : place + index] ?? 0);
    return value;
  };
  const directory = at + numberAt(at + 4, 4);
  if (directory + 2 > block.length) return 1;
  const entries = numberAt(directory, 2);
  for (let index = 0; index < entries; index += 1) {
    const entry = directory + 2 + index * ENTRY_BYTES;
    if (entry + ENTRY_BYTES > block.length) return 1;
    if (numberAt(entry, 2) !== ORIENTATION) continue;
    const value = numberAt(entry + 8, 2);
    return value >= 1 && value <= 8 ? value : 1;
  }
  return 1;
}

function findHeader(block: Uint8Array): { at: number; isLittle: boolean } | null {
  for (let at = 0; at <= LATEST_HEADER; at += 1) {
    const mark = String.fromCharCode(...block.subarray(at, at + 4));
    if (mark === 'II*\0') return { at, isLittle: true };
    if (mark === 'MM\0*') return { at, isLittle: false };
  }
  return null;
}

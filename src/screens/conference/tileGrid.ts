export interface TileSize {
  width: number;
  height: number;
}

const GAP = 6;
const SMALLEST = 96;

/** The largest tiles with which all fit; with very many people, small ones that scroll. */
export function tileSize(count: number, { width, height }: TileSize): TileSize {
  let best = { width: 0, height: 0 };
  for (let columns = 1; columns <= count; columns += 1) {
    const rows = Math.ceil(count / columns);
    const tile = { width: fit(width, columns), height: fit(height, rows) };
    if (Math.min(tile.width, 1.2 * tile.height) > Math.min(best.width, 1.2 * best.height)) best = tile;
  }
  if (best.width >= SMALLEST && best.height >= SMALLEST) return best;
  const columns = Math.max(1, Math.floor((width + GAP) / (SMALLEST + GAP)));
  return { width: fit(width, columns), height: SMALLEST };
}

const fit = (room: number, parts: number): number => Math.max(0, Math.floor((room - GAP * (parts - 1)) / parts));

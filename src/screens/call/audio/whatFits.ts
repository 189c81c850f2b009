export interface Piece {
  name: string;
  /** In points; of one that has been left out, when it was drawn last. */
  height: number;
  /** What is worth least goes first. Without a worth it always stays. */
  worth?: number;
}

/** Answers names. */
export function whatFits(room: number, pieces: readonly Piece[]): Set<string> {
  const worthOf = ({ worth = Number.POSITIVE_INFINITY }: Piece): number => worth;
  const fitting = new Set<string>();
  let left = room;
  for (const piece of pieces.toSorted((one, other) => (worthOf(one) < worthOf(other) ? 1 : -1))) {
    if (piece.worth !== undefined && piece.height > left) continue;
    fitting.add(piece.name);
    left -= piece.height;
  }
  return fitting;
}

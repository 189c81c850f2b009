/** Rows of a list that ends at the bottom: the first is the lowest, and `end` isn't one of them any more. */
export interface Span {
  first: number;
  end: number;
}

/** For rows that were never drawn. */
const SUPPOSED_HEIGHT = 64;

/** Where the rows of a list lie. All heights count upwards from the lower edge of the first one. */
export class RowHeights {
  private readonly known = new Map<string, number>();
  private edges = new Float64Array(1);
  keys: readonly string[] = [];

  setRows(keys: readonly string[]): void {
    this.keys = keys;
    this.edges = new Float64Array(keys.length + 1);
    for (const [row, key] of keys.entries())
      this.edges[row + 1] = this.edges[row]! + (this.known.get(key) ?? SUPPOSED_HEIGHT);
  }

  /** Of neighbours, the lowest first. */
  measured(first: number, heights: readonly number[]): void {
    const end = first + heights.length;
    const before = this.edges[end]!;
    for (const [place, height] of heights.entries()) {
      this.known.set(this.keys[first + place]!, height);
      this.edges[first + place + 1] = this.edges[first + place]! + height;
    }
    const grown = this.edges[end]! - before;
    if (grown !== 0) for (let row = end + 1; row < this.edges.length; row++) this.edges[row]! += grown;
  }

  below(row: number): number {
    return this.edges[row]!;
  }

  above(end: number): number {
    return this.edges.at(-1)! - this.edges[end]!;
  }

  /** The rows that lie between two heights, in part at least. */
  between(from: number, to: number): Span {
    return { first: this.rowAt(from), end: Math.min(this.rowAt(to) + 1, this.keys.length) };
  }

  /** The rows of which at least such a share lies between two heights. */
  seen(from: number, to: number, share: number): Span {
    const isSeen = (row: number): boolean => {
      const [lower, upper] = [this.edges[row]!, this.edges[row + 1]!];
      return Math.min(upper, to) - Math.max(lower, from) >= share * (upper - lower);
    };
    let { first, end } = this.between(from, to);
    while (first < end && !isSeen(first)) first++;
    while (first < end && !isSeen(end - 1)) end--;
    return { first, end };
  }

  /** Beyond the ends, the last one there. */
  private rowAt(height: number): number {
    let low = 0;
    let high = Math.max(0, this.keys.length - 1);
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.edges[middle]! <= height) low = middle;
      else high = middle - 1;
    }
    return low;
  }
}

export interface BenchRow {
  name: string;
  /** Milliseconds when left out. */
  unit?: string;
  /** For an account of this size, without what it took to make it. */
  measure(size: number): Promise<number>;
}

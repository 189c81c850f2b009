/** Timers that keep their pace while the app is in the background. Delays of any length are waited out in full. */
export interface Timers {
  every(ms: number, run: () => void): number;
  after(ms: number, run: () => void): number;
  cancel(id: number | null | undefined): void;
}

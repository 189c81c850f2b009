/** Protects texts at rest with a key that never leaves the phone and lies outside the app's own data. */
export interface Secrets {
  /** Differs at every call, so protected texts can't be compared. */
  protect(text: string): Promise<string>;
  /** A text that was never protected comes back unchanged. */
  reveal(text: string): Promise<string>;
}

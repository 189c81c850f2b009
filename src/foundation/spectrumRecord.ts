/** A recorded spectrum as it travels with a voice message. */
export interface SpectrumRecord {
  data: string;
  [field: string]: unknown;
}

/** A picture in memory. */
export interface Raster {
  width: number;
  height: number;
  /** Four bytes a pixel, red first, row by row. */
  pixels: Uint8Array;
  /** As EXIF counts it: 1 is upright. */
  orientation: number;
}

/** A small file may claim any size: nothing larger is opened. */
export const LIMITS = { megapixels: 64, megabytes: 256 };

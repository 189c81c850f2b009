export interface ImageSize {
  width: number;
  height: number;
}

/** As it is stored: upright only once its orientation is heeded. */
export interface DecodedJpeg extends ImageSize {
  /** Four bytes a pixel, red first, row by row. */
  pixels: Uint8Array;
  /** Null when the file has none. */
  exif: Uint8Array | null;
}

export interface JpegLimits {
  megapixels: number;
  /** Of working memory. */
  megabytes: number;
}

export interface Images {
  /** Upright, without embedded metadata, its longest edge at most `longestEdge`; rejects for what is no picture. */
  shrink(from: string, to: string, longestEdge: number): Promise<ImageSize>;
  size(uri: string): Promise<ImageSize>;
  /** May answer the original's path. */
  compressVideo(from: string, to: string): Promise<string>;

  /** For small pictures in memory: these answer at once, and throw for what they can't read. */
  decodeJpeg(bytes: Uint8Array, limits: JpegLimits): DecodedJpeg;
  encodeJpeg(pixels: Uint8Array, size: ImageSize, quality: number): Uint8Array;
  /** Opens a zlib stream. What goes beyond `longest` bytes is left in it. */
  inflate(bytes: Uint8Array, longest: number): Uint8Array;
}

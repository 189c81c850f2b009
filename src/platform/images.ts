export interface ImageSize {
  width: number;
  height: number;
}

export interface Images {
  /** Upright, without embedded metadata, its longest edge at most `longestEdge`; rejects for what is no picture. */
  shrink(from: string, to: string, longestEdge: number): Promise<ImageSize>;
  size(uri: string): Promise<ImageSize>;
  /** May answer the original's path. */
  compressVideo(from: string, to: string): Promise<string>;
}

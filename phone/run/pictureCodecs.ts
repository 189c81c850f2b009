import { Unzlib } from 'fflate';
import { decode, encode } from 'jpeg-js';
import type { Images } from '../../src/platform/images';

const PIECE = 16 * 1024;

/** The encoder hands over a Buffer, which only Node.js has. */
function withBuffer<Answer>(work: () => Answer): Answer {
  const place = globalThis as { Buffer?: unknown };
  if (place.Buffer) return work();
  place.Buffer = { from: (bytes: number[]) => Uint8Array.from(bytes) };
  try {
    return work();
  } finally {
    delete place.Buffer; // other libraries would take the browser for Node.js
  }
}

/** The same in the browser and in Node.js, so that a picture looks alike wherever it was made. */
export const pictureCodecs: Pick<Images, 'decodeJpeg' | 'encodeJpeg' | 'inflate'> = {
  decodeJpeg(bytes, { megabytes, megapixels }) {
    const limits = { maxResolutionInMP: megapixels, maxMemoryUsageInMB: megabytes };
    const decoded = decode(bytes, { useTArray: true, formatAsRGBA: true, ...limits });
    const { exifBuffer = null } = decoded as { exifBuffer?: Uint8Array };
    return { width: decoded.width, height: decoded.height, pixels: decoded.data, exif: exifBuffer };
  },
  encodeJpeg: (data, { height, width }, quality) =>
    new Uint8Array(withBuffer(() => encode({ width, height, data }, quality).data)),
  /** Piece by piece: a few bytes can stand for gigabytes. */
  inflate(bytes, longest) {
    const opened = new Uint8Array(longest);
    let length = 0;
    const stream = new Unzlib((piece) => {
      opened.set(piece.subarray(0, longest - length), length);
      length = Math.min(longest, length + piece.length);
    });
    for (let from = 0; from < bytes.length && length < longest; from += PIECE)
      stream.push(bytes.subarray(from, from + PIECE), from + PIECE >= bytes.length);
    return opened.subarray(0, length);
  },
};

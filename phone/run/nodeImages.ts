import { imageSize } from 'image-size';
import type { Files } from '../../src/platform/files';
import type { Images, ImageSize } from '../../src/platform/images';
import { pictureCodecs } from './pictureCodecs';

/** From this EXIF orientation on, the picture lies on its side. */
const FIRST_ON_ITS_SIDE = 5;

function readSize(bytes: Uint8Array): ImageSize {
  const { width, height, orientation = 1 } = imageSize(bytes);
  return orientation < FIRST_ON_ITS_SIDE ? { width, height } : { width: height, height: width };
}

/** Node.js draws no pictures: `shrink` copies, metadata and all, and reads the size from the header. */
export const nodeImages = (files: Files): Images => ({
  size: async (uri) => readSize(await files.readBytes(uri)),
  async shrink(from, to) {
    const bytes = await files.readBytes(from);
    const size = readSize(bytes);
    await files.writeBytes(to, bytes);
    return size;
  },
  compressVideo: async (from) => from,
  ...pictureCodecs,
});

import type { Files } from '../../src/platform/files';
import type { Images, ImageSize } from '../../src/platform/images';
import type { ShrinkAnswer, ShrinkJob } from './images.worker';
import { pictureCodecs } from './pictureCodecs';
import { WorkerPool } from './WorkerPool';

const isGif = (bytes: Uint8Array): boolean => String.fromCharCode(...bytes.subarray(0, 4)) === 'GIF8';

export function browserImages(files: Files): Images {
  // One: a large photo takes hundreds of megabytes while it is drawn.
  const pool = new WorkerPool<ShrinkJob, ShrinkAnswer>(
    () => new Worker(new URL('./images.worker.ts', import.meta.url), { type: 'module', name: 'images' }),
    1,
  );

  async function size(uri: string): Promise<ImageSize> {
    const picture = new Image();
    picture.src = /^(https?|data|blob):/i.test(uri) ? uri : await files.viewUrl(uri);
    await new Promise((loaded, failed) => {
      picture.onload = loaded;
      picture.onerror = () => failed(new Error(`Not a picture: ${uri.slice(0, 100)}`));
    });
    return { width: picture.naturalWidth, height: picture.naturalHeight };
  }

  return {
    size,
    async shrink(from, to, longestEdge) {
      const bytes = (await files.readBytes(from)) as Uint8Array<ArrayBuffer>;
      if (isGif(bytes)) {
        const original = await size(from);
        await files.writeBytes(to, bytes); // drawn anew it would stand still
        return original;
      }
      const answer = await pool.run({ bytes, longestEdge });
      if ('error' in answer) throw new Error(`Not a picture: ${answer.error}`);
      await files.writeBytes(to, answer.bytes);
      return { width: answer.width, height: answer.height };
    },
    compressVideo: async (from) => from,
    ...pictureCodecs,
  };
}

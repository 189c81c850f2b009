import type { NativeModules } from '../../src/platform/modules';
import type { Ground } from '../Ground';
import type { PhoneFiles } from '../storage/PhoneFiles';
import { keepCopy } from './pickers';

export const thumbnailsFrom = (
  files: PhoneFiles,
  takeStill: Ground['takeStill'],
): NonNullable<NativeModules['ThumbnailServiceModule']> => ({
  async extract(url, timeMs, maxWidth, maxHeight, format) {
    const type = `image/${format}`;
    const video = await files.read(url);
    const content = await takeStill(video.content, { timeMs, maxWidth, maxHeight, type });
    return keepCopy(files, '/caches/stills', { name: `still.${format}`, type, content });
  },
});

import type { Files } from '../../src/platform/files';
import type { Sounds } from '../../src/platform/sounds';
import { bundledSounds, lengthOf } from './bundledSounds';

const nothing = (): void => undefined;

/** Silent, but it knows which sounds there are. */
export const nodeSounds = (files: Files): Pick<Sounds, 'load' | 'playKeyTone' | 'stopKeyTone'> => ({
  async load(name) {
    const tones = Object.hasOwn(bundledSounds, name) ? bundledSounds[name] : undefined;
    if (!tones) await files.stat(name);
    return { play: nothing, stop: nothing, release: nothing, duration: () => (tones ? lengthOf(tones) : 0) };
  },
  playKeyTone: nothing,
  stopKeyTone: nothing,
});

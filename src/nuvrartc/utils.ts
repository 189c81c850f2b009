import { sanitizeHtml } from '../foundation/safeHtml';

let preferredVideoCodec: string | null = null;
let preferredAudioCodec: string | null = null;

export const utils = {
  getPreferredVideoCodec: (): string | null => preferredVideoCodec,
  setPreferredVideoCodec(codec: string | null): void {
    preferredVideoCodec = codec;
  },

  getPreferredAudioCodec: (): string | null => preferredAudioCodec,
  setPreferredAudioCodec(codec: string | null): void {
    preferredAudioCodec = codec;
  },

  sanatizeHtml: sanitizeHtml,
};

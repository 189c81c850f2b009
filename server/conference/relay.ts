import { counting } from './counting';
import type { MediaRelay, Publication } from './Media';

/** The library that carries real media is loaded with the first of them: most servers in tests never need it. */
export const relay: MediaRelay = {
  async publish(offer, connected) {
    const { publish } = counting.serves(offer) ? counting : (await import('./forwarding')).forwarding;
    return publish(offer, connected);
  },
};

/** A steady tone, as if somebody sent it. */
export const publishHum = async (): Promise<Publication> => (await import('./forwarding')).publishHum();

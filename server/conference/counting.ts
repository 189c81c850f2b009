import { randomUUID } from 'node:crypto';
import type { Feed, MediaRelay, Publication } from './Media';

/** Phones in memory make up packets, 50 a second of each kind, and so does this. */
const PACKETS_A_SECOND = 50;
const CONNECTED_AFTER_MS = 10;

/** For tests with phones in memory, whose descriptions nobody could connect to. */
export const counting: MediaRelay & { serves(offer: string): boolean } = {
  serves: (offer) => /^a=fingerprint:sha-256 AB(:AB){31}\s*$/m.test(offer),

  async publish(offer, connected) {
    const kinds = [...offer.matchAll(/^m=(audio|video) [1-9]/gm)].map(([, kind]) => kind as 'audio' | 'video');
    const began = performance.now();
    const count = (kind: 'audio' | 'video'): number =>
      kinds.includes(kind) ? Math.floor(((performance.now() - began) / 1000) * PACKETS_A_SECOND) : 0;
    setTimeout(connected, CONNECTED_AFTER_MS);
    const publication: Publication = {
      answer: describe(offer, 'recvonly'),
      get packets() {
        return { audio: count('audio'), video: count('video') };
      },
      isWithheld: false,
      addCandidate: async () => {},
      close() {},
      feed: async (heard) => feedFrom(offer, heard),
    };
    return publication;
  },
};

const feedFrom = (published: string, connected: () => void): Feed => ({
  offer: describe(published, 'sendonly'),
  async takeAnswer() {
    setTimeout(connected, CONNECTED_AFTER_MS);
  },
  showVideo() {},
  addCandidate: async () => {},
  close() {},
});

/** The same sections under another name, the other way round. */
const describe = (sdp: string, direction: 'sendonly' | 'recvonly'): string =>
  sdp
    .replace(/^a=ice-ufrag:.*$/gm, `a=ice-ufrag:${randomUUID().slice(0, 8)}`)
    .replace(/^a=(?:sendrecv|sendonly|recvonly|inactive)$/gm, `a=${direction}`);

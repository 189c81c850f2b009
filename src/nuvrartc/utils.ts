/*
 * Keeps one video and one audio codec choice for the whole module and applies them while an offer
 * is made. `createLocalSdp` reads these two variables, whereas `mungeSdp` works only from its
 * arguments. A choice made later changes no earlier offer, so it has to be set first.
 */
import { sanitizeHtml } from '../foundation/safeHtml';
import { entriesOf, map2obj, parseStats, selectedPair } from './parseStats';
import { preferCodec } from './sdp';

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

  /** Puts these codecs first. `leaveVideo`: the other side has chosen its picture already. */
  mungeSdp(sdp: string, video: string | null = null, leaveVideo = false, audio: string | null = null): string {
    // A null or empty codec leaves the order as it is; the audio step then works on this result,
    // so both preferences survive.
    const withVideo = video && !leaveVideo ? preferCodec(sdp, 'video', video) : sdp;
    return audio ? preferCodec(withVideo, 'audio', audio) : withVideo;
  },

  /** Offers the user's preferred codecs first. Answers the text of what is in force now. */
  async createLocalSdp(pc: RTCPeerConnection, type: 'offer' | 'answer', options?: RTCOfferOptions): Promise<string> {
    const made = type === 'offer' ? await pc.createOffer(options) : await pc.createAnswer();
    const sdp = made.sdp ?? '';
    const munged = type === 'offer' ? utils.mungeSdp(sdp, preferredVideoCodec, false, preferredAudioCodec) : sdp;
    // Awaited before the return: if the connection rejects the rewritten text, the caller gets the
    // error and no SDP.
    await pc.setLocalDescription({ type, sdp: munged });
    return munged;
  },

  closeMediaStream(stream: MediaStream): void {
    // A stopped track can't be restarted, and another stream holding the same track object loses
    // it too.
    for (const track of stream.getTracks()) track.stop();
  },

  sanatizeHtml: sanitizeHtml,
  parseStats,
  map2obj,
  entriesOf,
  selectedPair,
};

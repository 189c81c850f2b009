import type { WireCandidate } from '../../src/nuvrartc/wire';

/** One connection that carries media between a client and the server. */
export interface MediaLink {
  /** Candidates may come before the description that they belong to. */
  addCandidate(candidate: WireCandidate): Promise<void>;
  close(): void;
}

/** What somebody sends into a room. */
export interface Publication extends MediaLink {
  /** To the offer that the client published with. */
  readonly answer: string;
  /** Packets that have arrived. */
  readonly packets: { audio: number; video: number };
  /** Keeps everything from the others, as a broken network would. */
  isWithheld: boolean;
  /** Calls back once media flows. */
  feed(connected: () => void): Promise<Feed>;
}

/** Brings one publication to one listener. */
export interface Feed extends MediaLink {
  readonly offer: string;
  takeAnswer(sdp: string): Promise<void>;
  showVideo(isShown: boolean): void;
}

export interface MediaRelay {
  publish(offer: string, connected: () => void): Promise<Publication>;
}

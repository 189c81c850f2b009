import type { EventData } from '../../src/nuvrartc/wire';

type Told<Name extends keyof EventData> = Omit<EventData[Name], 'account' | 'call'>;

/** One end of a call: somebody's device, or a callee whom the server plays. */
export interface End {
  offer(call: Told<'incoming-call'>): void;
  change(change: Told<'call-state-changed'>): void;
  update(sdp: string): void;
  answerUpdate(sdp: string): void;
  addCandidates(candidates: Candidates): void;
  say(message: Told<'call-message'>): void;
  /** Of a callee whom the server plays. */
  counts?(): MediaCounts;
}

/** Packets of sound and pictures. */
export interface MediaCounts {
  received: number;
  sent: number;
}

export type Candidates = EventData['call-candidates']['candidates'];
export type Headers = EventData['incoming-call']['headers'];

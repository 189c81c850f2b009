import { expect } from 'vitest';
import type { CallCard } from '../../phone/PhoneView';
import type { MemoryPeerConnection } from '../../phone/memory/media/MemoryPeerConnection';
import type { AnyCall } from '../../src/nuvrartc/types';
import { rowsOf } from '../../src/foundation/database';
import type { Handset } from './Handset';

const WAIT = { interval: 5 };

/** Calls somebody, as if the countdown on the call screen was over. */
export function dial(by: Handset, target: string, { video = false } = {}): void {
  void by.nuvra.callKeepStartCall(target, { audio: true, video, skipCountdown: true });
}

/** The server knows how to wake the phone: from here on it rings from a push, whether the app runs or not. */
export async function canBeWoken({ nuvra }: Handset): Promise<void> {
  await expect.poll(() => nuvra.pushTokenSent, WAIT).not.toBeNull();
  await nuvra.state.connection!.ping(20_000);
}

/** The card of a call that rings on a phone. */
export async function ringsAt(at: Handset, name?: string): Promise<CallCard> {
  const find = (): CallCard | undefined =>
    at.phone
      .view()
      .calls.find((card) => card.state === 'ringing' && (!name || `${card.name} ${card.handle}`.includes(name)));
  await expect.poll(find, WAIT).toBeDefined();
  return find()!;
}

/** Presses the green button on the phone's own call screen. */
export async function answer(at: Handset, name?: string): Promise<void> {
  at.phone.answerCall((await ringsAt(at, name)).uuid);
}

/** Presses the red one. */
export async function refuse(at: Handset, name?: string): Promise<void> {
  at.phone.endCall((await ringsAt(at, name)).uuid);
}

/** What calls have left in the chats of a phone, oldest first, without the time of day. */
export async function notesOf({ nuvra }: Handset): Promise<string[]> {
  const notes = await nuvra.ExecuteQuery('select content from messages where system = 1 order by unix_timestamp');
  return rowsOf(notes).map(({ content }) => String(content).replace(/^[\d:]+ - /, ''));
}

/** Both hear each other. */
export async function talk(...phones: Handset[]): Promise<void> {
  for (const each of phones) {
    await expect.poll(() => each.nuvra.state.currentCall?.state, WAIT).toBe('established');
    const before = await packetsOf(each);
    await expect.poll(() => packetsOf(each), WAIT).toBeGreaterThan(before);
    const [microphone] = each.nuvra.state.currentCall!.getLocalStreams()[0]!.getAudioTracks();
    expect(microphone?.readyState).toBe('live');
  }
}

async function packetsOf({ nuvra }: Handset): Promise<number> {
  let total = 0;
  const report = await nuvra.state.currentCall?._pc?.getStats();
  report?.forEach((entry) => (total += entry.packetsReceived ?? 0));
  return total;
}

/** Nothing arrives any more, and nobody is told. */
export const silence = (call: AnyCall): void => (call._pc as unknown as MemoryPeerConnection).stopMedia();

/** No call is left on the phone, and nothing listens or looks. */
export async function isAtRest(...phones: Handset[]): Promise<void> {
  for (const { nuvra, phone } of phones) {
    await expect
      .poll(() => [nuvra.currentRoute, nuvra.activeCall, nuvra.callKeeper!.countCalls], WAIT)
      .toEqual(['/ready', null, 0]);
    await expect.poll(() => phone.view().inUse, WAIT).toEqual({ camera: false, microphone: false });
    await expect.poll(() => phone.view().calls, WAIT).toEqual([]);
  }
}

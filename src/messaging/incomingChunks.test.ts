import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { offlineAccount } from '../../test/offlineAccount';
import type { Message } from '../nuvrartc/types';
import { encodeChunkMarker, parseChunkMarker } from './textChunks';

/** Bob's pieces "a", "b", "c" and so on arrive; answers what is handed on. */
async function receive(): Promise<{
  piece(idx: number, total?: number, sender?: string): void;
  signOut(): void;
  remove(id: string, writer: string): void;
  connect(isConnected: boolean): Promise<void>;
  whole: string[];
}> {
  const { nuvra } = await offlineAccount();
  await changeState(nuvra, { registrationState: 'registered' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const whole: string[] = [];
  const piece = (idx: number, total = 3, sender = 'bob@alpha.test'): void => {
    const body = String.fromCharCode(97 + idx);
    const marker = parseChunkMarker(encodeChunkMarker(5, idx, total) + body)!;
    const message = { id: `m${idx}`, sender: { uri: sender }, dispositionNotification: [] } as unknown as Message;
    nuvra._bufferChunk(message, marker, ({ id }, text) => whole.push(`${id} ${text}`));
  };
  const connect = (isConnected: boolean): Promise<void> =>
    changeState(nuvra, { registrationState: isConnected ? 'registered' : 'failed' });
  return { piece, signOut: nuvra._end, remove: nuvra._forgetPieces, connect, whole };
}

test('pieces are joined in their order, under the message of the first', async () => {
  const { piece, whole } = await receive();
  for (const idx of [2, 2, 0, 2, 1]) piece(idx);
  expect(whole).toEqual(['m0 abc']);
});

test('two senders with the same group do not mix', async () => {
  const { piece, whole } = await receive();
  piece(0, 2);
  piece(1, 2, 'mallory@alpha.test');
  expect(whole).toEqual([]);
  piece(1, 2);
  expect(whole).toEqual(['m0 ab']);
});

test('a text is shown with its gaps 30 seconds after its latest piece, however many there should be', async () => {
  const { piece, whole } = await receive();
  piece(2, 2 ** 40);
  vi.advanceTimersByTime(29_999);
  piece(0, 2 ** 40);
  vi.advanceTimersByTime(29_999);
  expect(whole).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(whole).toEqual(['m0 ac']);
});

test('nobody waits for pieces in a tunnel, and what comes late completes the text', async () => {
  const { connect, piece, whole } = await receive();
  piece(0);
  await connect(false);
  vi.advanceTimersByTime(90_000);
  expect(whole).toEqual([]);
  await connect(true);
  piece(1);
  vi.advanceTimersByTime(30_000);
  piece(2);
  expect(whole).toEqual(['m0 ab', 'm0 abc']);
});

test('a text that its writer takes back halfway is never shown', async () => {
  const { piece, remove, whole } = await receive();
  piece(1);
  remove('m1', 'mallory@alpha.test');
  piece(0, 2, 'carol@alpha.test');
  remove('m0', 'carol@alpha.test');
  vi.advanceTimersByTime(30_000);
  expect(whole).toEqual(['m1 b']);
});

test('whoever signs in next does not get the rest of somebody else’s text', async () => {
  const { piece, signOut, whole } = await receive();
  piece(0);
  signOut();
  vi.advanceTimersByTime(30_000);
  expect(whole).toEqual([]);
});

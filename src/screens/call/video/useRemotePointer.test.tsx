/*
 * Drives the hook through a small component: its two buttons call point with a place and with
 * null, and its text tells whether a ring is set. The other side's part is played by emitting
 * events on phone.events, and what went out is read back from the mocked sendMessage.
 */
import type { ReactElement } from 'react';
import { Pressable, Text } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../../test/drawOnPhone';
import { fakeCall } from '../../../../test/fakeCall';
import { phone } from '../../../platform/phone';
import { useRemotePointer } from './useRemotePointer';

const sendMessage = vi.fn();
const call = fakeCall({ sendMessage });
let screen: Drawn;

function Pointing(): ReactElement {
  const { point, ring } = useRemotePointer(call, true);
  return (
    <>
      <Pressable aria-label="A button" onPress={() => point({ x: 0.25, y: 0.27777 })} />
      <Pressable aria-label="Beside" onPress={() => point(null)} />
      <Text>{ring ? 'seen' : 'nothing'}</Text>
    </>
  );
}
const tell = (event: string, payload: object): Promise<void> =>
  screen.settle(() => phone.events.emit(event, { callId: 'one', ...payload }));
const sent = (): unknown[] => sendMessage.mock.calls.map(([body]) => JSON.parse(body as string) as unknown);

beforeEach(async () => {
  vi.clearAllMocks();
  screen = await drawOnPhone(<Pointing />);
  // Date is faked too, because a tap's time is its key: with the clock held at 1000 the message
  // carries t 1000, and 999 finds no tap.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: 1000 });
});
afterEach(async () => {
  vi.useRealTimers();
  await screen.leave();
});

test('who points sees for a moment that it was seen', async () => {
  await screen.press('A button');
  expect(sent()).toEqual([{ x: 0.25, y: 0.278, t: 1000 }]);
  await tell('nuvraPointerAck', { t: 999 });
  expect(screen.text()).toBe('nothing');
  await tell('nuvraPointerAck', { t: 1000 });
  expect(screen.text()).toBe('seen');
  await screen.settle(() => vi.advanceTimersByTimeAsync(900));
  expect(screen.text()).toBe('nothing');
});

test('nothing is sent from beside the picture, or while nobody would see it', async () => {
  await screen.press('Beside');
  await tell('nuvraPointerVisibility', { inApp: false });
  await screen.press('A button');
  expect(sent()).toEqual([]);
  await tell('nuvraPointerVisibility', { inApp: true });
  // One message, not two: the tap made while inApp was false was dropped, not kept for later.
  await screen.press('A button');
  expect(sent()).toHaveLength(1);
});

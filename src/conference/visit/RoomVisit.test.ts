// @vitest-environment node
import { expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../../test/memoryPhone';
import { ConferenceCall, type JoiningAccount } from '../../nuvrartc/ConferenceCall';
import type { Done } from '../../nuvrartc/types';
import type { RoomRequest } from '../../nuvrartc/wire';
import { phone, usePhone } from '../../platform/phone';
import { RoomVisit } from './RoomVisit';
import type { VisitHost } from './VisitHost';

usePhone(startRun(memoryPhone('visits')).phone);

test('whoever leaves while the line is down waits for nobody any more', async () => {
  const account = {
    id: 'alice@alpha.test',
    _confCalls: new Map(),
    _sendRequest({ nuvrartc }: RoomRequest, done: Done | null) {
      if (nuvrartc === 'videoroom-leave') done?.(new Error('Connection lost'));
    },
  } as unknown as JoiningAccount;
  const host = { state: {}, getMessages: async () => [], saveConferenceMessage: vi.fn() } as unknown as VisitHost;
  const localStream = await phone.webrtc!.getUserMedia({ audio: true });
  const conference = new ConferenceCall(account);
  conference._initialize('tea@conference.alpha.test', { localStream, audio: true, video: true });
  vi.useFakeTimers();
  const invited = ['carol@alpha.test'];
  const { chat } = new RoomVisit(conference, host, { video: false, camera: false, asksForCamera: false, invited });
  conference.terminate();
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  expect(chat.messages.map(({ text }) => text)).toEqual([]);
});

// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../../test/memoryPhone';
import { ConferenceCall, type JoiningAccount } from '../../nuvrartc/ConferenceCall';
import type { Done } from '../../nuvrartc/types';
import type { RoomRequest } from '../../nuvrartc/wire';
import { phone, usePhone } from '../../platform/phone';
import { RoomVisit } from './RoomVisit';
import type { VisitHost } from './VisitHost';

usePhone(startRun(memoryPhone('visits')).phone);

const CAROL = 'carol@alpha.test';

/** alice has called carol into the room, and the clock stands still. */
async function awaitCarol(): Promise<{ conference: ConferenceCall; visit: RoomVisit; notes(): string[] }> {
  const account = {
    id: 'alice@alpha.test',
    _confCalls: new Map(),
    _sendRequest({ nuvrartc }: RoomRequest, done: Done | null) {
      if (nuvrartc === 'videoroom-leave') done?.(new Error('Connection lost'));
    },
  } as unknown as JoiningAccount;
  const host = {
    state: { accountId: 'alice@alpha.test' },
    getMessages: async () => [],
    saveConferenceMessage: vi.fn(),
  } as unknown as VisitHost;
  const localStream = await phone.webrtc!.getUserMedia({ audio: true });
  const conference = new ConferenceCall(account);
  conference._initialize('tea@conference.alpha.test', { localStream, audio: true, video: true });
  vi.useFakeTimers();
  const visit = new RoomVisit(conference, host, {
    video: false,
    asksForCamera: false,
    invited: [CAROL],
  });
  const notes = (): string[] => visit.chat.messages.map(({ text }) => text!.replace(/ at .*/, ''));
  return { conference, visit, notes };
}
afterEach(() => vi.useRealTimers());

test('whoever leaves while the line is down waits for nobody any more', async () => {
  const { conference, notes } = await awaitCarol();
  conference.terminate();
  vi.advanceTimersByTime(60_000);
  expect(notes()).toEqual([]);
});

test.each([44_000, 46_000])(
  'that somebody did not answer is said once, also when the room says it after %d ms',
  async (ms) => {
    const { conference, notes, visit } = await awaitCarol();
    vi.advanceTimersByTime(ms);
    conference.emit('inviteStatus', { participant: CAROL, state: 'failed', code: 408, reason: 'Request Timeout' });
    vi.advanceTimersByTime(60_000);
    expect(notes()).toEqual([`${CAROL} did not answer`]);
    expect(visit.invitees.invitations.get(CAROL)).toEqual({ phase: 'unanswered' });
  },
);

test('whoever wants to call a telephone without a number of their own is asked for it', async () => {
  const { visit } = await awaitCarol();
  const _openCallerIdForm = vi.fn();
  Object.assign(visit.host, { ensurePstnCallerIdCaptured: async () => false, _openCallerIdForm });
  expect(await visit.invitees.invite(['+31612345678'])).toBe(false);
  expect(_openCallerIdForm).toHaveBeenCalledOnce();
  expect([...visit.invitees.invitations.keys()]).toEqual([CAROL]);
});

test('files that were there before are no news', async () => {
  const { conference, visit } = await awaitCarol();
  const share = (): boolean | void =>
    conference.emit('fileSharing', [
      { filename: 'notes.txt', filesize: 3, session: 'theirs', uploader: { uri: CAROL, displayName: 'Carol' } },
    ]);
  conference.state = 'accepted';
  share();
  expect(visit.chat.unread).toBe(0);
  conference.state = 'established';
  share();
  expect(visit.chat.unread).toBe(1);
});

test('a mirror that was closed over the chat stays closed until the pictures are looked at again', async () => {
  const { visit } = await awaitCarol();
  visit.wantCamera(true);
  visit.lookAt('chat');
  visit.setShowsMyself(false);
  const shown = (['audio', 'chat', 'video'] as const).map((view) => {
    visit.lookAt(view);
    return visit.showsMyself;
  });
  expect(shown).toEqual([false, false, true]);
});

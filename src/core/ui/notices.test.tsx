import { createRef, type ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { NotificationCenter } from './NotificationCenter';
import { noticeDate } from './noticeDate';
import { StatusBox } from './StatusBox';

const bob = { uri: 'bob@alpha.test', displayName: 'Bob' };
const centre = createRef<NotificationCenter>();
const subtitle = vi.fn();
const notices = (useNavbar: boolean): ReactNode => (
  <NotificationCenter ref={centre} inChatView={false} useNavbar={useNavbar} onSystemMessageChanged={subtitle} />
);

let screen: Drawn;
const post = (notice: (centre: NotificationCenter) => void): Promise<void> =>
  screen.settle(() => notice(centre.current!));
const wait = (seconds: number): Promise<void> => screen.settle(() => vi.advanceTimersByTime(1000 * seconds));

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date('2026-12-26T17:05:58'), toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  subtitle.mockClear();
  screen = await drawOnPhone(notices(false));
});
afterEach(async () => {
  await screen.leave();
  vi.useRealTimers();
});

test('a notice stays for 5 seconds, and a new one has its own time', async () => {
  await post((it) => it.postSystemNotification('First'));
  await wait(3);
  await post((it) => it.postSystemNotification('Second', { body: 'of two' }));
  await wait(4);
  expect(screen.text()).toBe('Second of two');
  await wait(1);
  expect(screen.text()).toBe('');
  expect(subtitle.mock.calls).toEqual([['First'], ['Second of two'], [null]]);
});

test('the same words again do not stay longer', async () => {
  await post((it) => it.postSystemNotification('Late'));
  await wait(3);
  await post((it) => it.postSystemNotification('Late'));
  await wait(2);
  expect(screen.text()).toBe('');
  expect(subtitle.mock.calls).toEqual([['Late'], [null]]);
});

test('the navigation bar shows what needs no answer; a missed call stays a banner', async () => {
  await screen.draw(notices(true));
  await post((it) => it.postSystemNotification('Registered'));
  expect(screen.text()).toBe('');
  expect(subtitle).toHaveBeenLastCalledWith('Registered');

  const call = vi.fn(() => {
    throw new Error('busy');
  });
  await post((it) => it.postMissedCall(bob, call));
  expect(screen.text()).toContain('From Bob <br />On December 26th 2026 at 17:05:58');
  expect(subtitle).toHaveBeenLastCalledWith(null);
  await screen.press('Call');
  expect(call).toHaveBeenCalledWith('bob@alpha.test');
  expect(screen.text()).toBe('');
});

test('an invitation leads into its room, and nowhere without an address', async () => {
  const join = vi.fn();
  await post((it) => it.postConferenceInvite(bob, 'room', join));
  expect(screen.text()).toBe('');
  await post((it) => it.postConferenceInvite(bob, 'room@conference.alpha.test', join));
  await screen.press('Join');
  expect(join).toHaveBeenCalledWith('room@conference.alpha.test');
});

test.each([
  [1, 'December 1st'],
  [2, 'December 2nd'],
  [3, 'December 3rd'],
  [11, 'December 11th'],
  [22, 'December 22nd'],
])('the %i of December is %s', (day, text) => {
  expect(noticeDate(new Date(2026, 11, day, 7, 8, 9))).toBe(`${text} 2026 at 07:08:09`);
});

test('a status line goes by itself, and a new message does not bring it back', async () => {
  await screen.draw(<StatusBox title="404" message="Nothing here" level="danger" />);
  expect(screen.text()).toContain('404: Nothing here');
  await screen.press('Close');
  await wait(1);
  await screen.draw(<StatusBox title="404" message="Still nothing" level="danger" />);
  expect(screen.text()).toBe('');
});

import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { openReceiver } from '../../test/receiver';

const BOB = 'bob@alpha.test';
const CAROL = 'carol@alpha.test';

test('Android keeps its own counts, and the app corrects them when it comes to the front', async () => {
  const { hear, insert, nuvra, phone } = await openReceiver();
  const unread = phone.modules.UnreadModule!;
  await insert('contacts', { contact_id: 'c', uri: CAROL });
  await nuvra.loadNuvraContacts('test', true);
  await expect.poll(() => nuvra.lookupContact(CAROL)).not.toBeNull();
  await hear('one');
  await hear('two');
  await expect.poll(() => unread.getAllUnread()).toEqual({ [BOB]: 2 });

  // Pushes count while the app is away: also for carol, who was read elsewhere, and for a stranger.
  nuvra._handleAppStateChange('background');
  await changeState(nuvra);
  unread.setUnreadForContact(CAROL, 3);
  unread.setUnreadForContact('dora@beta.test', 1);
  const told = vi.spyOn(unread, 'setUnreadForContact');
  await hear('three');
  await changeState(nuvra);
  expect(told).not.toHaveBeenCalled();
  nuvra._handleAppStateChange('active');
  await changeState(nuvra);
  nuvra.updateTotalUnread();
  await expect.poll(() => unread.getAllUnread()).toEqual({ [BOB]: 2, 'dora@beta.test': 1 });
});

test('the badge is set when the total changes, on iOS also after each return', async () => {
  const { hear, nuvra, phone } = await openReceiver({ os: 'ios' });
  const badge = vi.spyOn(phone.notifications, 'setBadge');
  await hear('one');
  await expect.poll(() => badge.mock.lastCall).toEqual([1]);
  badge.mockClear();
  nuvra.updateTotalUnread();
  expect(badge).not.toHaveBeenCalled();
  nuvra._handleAppStateChange('background');
  nuvra._handleAppStateChange('active');
  await expect.poll(() => badge.mock.calls).toEqual([[1]]);
  nuvra.toggleBlocked(nuvra.lookupContact(BOB)!);
  await expect.poll(() => badge.mock.lastCall).toEqual([0]); // no list shows them any more
});

import { expect, test } from 'vitest';
import type { ShownNotification } from '../phone/PhoneView';
import { addressOf, befriend, type Handset, openTown, PASSWORD, say, type Town } from './kit';
import { canBeWoken, dial, ringsAt } from './kit/calling';

/** Bob has used his phone, and closed the app. The server knows where to reach him. */
async function closedPhone(town: Town): Promise<Handset> {
  const bob = await town.signIn('bob');
  const friend = await befriend(bob, 'alice');
  await bob.nuvra.changeContact(friend.id, () => ({ name: 'Alice Jones' }), 'editContact');
  await canBeWoken(bob);
  bob.close();
  return bob;
}

test('a locked phone rings while its app is closed, until the caller gives up', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await closedPhone(town)];
  bob.phone.lock();
  dial(alice, bob.address);
  expect(await ringsAt(bob)).toMatchObject({ name: 'Alice Jones', handle: alice.address });
  await expect.poll(() => alice.nuvra.state.currentCall?.state).toMatch(/proceeding|ringing/);
  alice.nuvra.hangupCall(alice.nuvra.state.currentCall!.id, 'user_hangup_call');
  await expect.poll(() => bob.phone.view().calls).toEqual([]);
  expect(bob.phone.view()).toMatchObject({ callTone: null, isLocked: true, appState: null });
});

test('a message shows while the app is closed; a tap opens its chat', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await closedPhone(town)];
  await say(alice, bob.address, 'hello');
  const notices = (): readonly ShownNotification[] => bob.phone.view().notifications;
  await expect.poll(notices).toMatchObject([{ title: 'New message', body: 'From Alice Jones' }]);
  expect(bob.phone.view().badge).toBe(1);
  bob.phone.tapNotification(notices()[0]!.id);
  await bob.opens();
  await expect.poll(() => bob.nuvra.state.selectedContact?.uri).toBe(alice.address);
  await bob.shows('hello');
  expect(bob.text().match(/hello/g)).toHaveLength(1);
});

test('a notice for somebody who has used the iPhone before opens nothing with the one who uses it now', async () => {
  const town = await openTown();
  const [alice, phone] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios', permissions: 'granted' })];
  await canBeWoken(phone);
  phone.close();
  await say(alice, phone.address, 'for bob alone');
  const notices = (): readonly ShownNotification[] => phone.phone.view().notifications;
  await expect.poll(notices).toHaveLength(1);
  await phone.open();
  await phone.registered();
  await phone.nuvra.switchAccount(addressOf('carol'), PASSWORD);
  await expect.poll(() => phone.nuvra.state.accountId).toBe(addressOf('carol'));
  await phone.registered();
  phone.close();
  phone.phone.tapNotification(notices()[0]!.id);
  await phone.opens();
  await phone.registered();
  expect(phone.nuvra.state).toMatchObject({ accountId: addressOf('carol'), selectedContact: null });
  expect(phone.text()).not.toContain('for bob alone');
});

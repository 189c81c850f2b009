import { expect, test } from 'vitest';
import type { RawClient } from '../server/testing/RawClient';
import { openTown, say } from './kit';
import { edit, follow, people, returns, settled, twoDevices } from './kit/addressBook';
import { ring, stranger } from './kit/byWire';
import { canBeWoken, isAtRest, ringsAt } from './kit/calling';

const WAIT = { interval: 5 };
const [BOB, DAVE, MALLORY] = ['bob@beta.test', 'dave@beta.test', 'mallory@beta.test'];

const hangUp = (by: RawClient, call: string): Promise<unknown> =>
  by.ask('call-terminate', { account: by.account, call });

test('where only contacts may call, whoever writes first is a stranger on all devices until the user answers on one', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  const mallory = await stranger(town, MALLORY!);
  await mallory.say('alice', 'hi');
  for (const { nuvra } of [phone, tablet]) await expect.poll(() => nuvra.lookupContact(MALLORY!), WAIT).not.toBeNull();
  await phone.nuvra.setAccountSetting('privacy.rejectNonContacts', true);
  await follow(phone); // which puts her into the address book
  await follow(tablet);
  const another = await town.signIn('alice', { phone: 'new phone', isNew: true });
  await settled(another);
  const refusals = (): unknown[] => {
    const settings = { privacy: { rejectNonContacts: true } };
    return [phone, tablet, another].map(({ nuvra }) => {
      nuvra.setState({ accountSetting: settings });
      return nuvra._refusalOf(MALLORY!);
    });
  };
  expect(refusals()).toEqual(Array(3).fill('not a contact'));
  await say(tablet, MALLORY!, 'Who are you?');
  for (const device of [tablet, phone, another]) await follow(device);
  expect(refusals()).toEqual([null, null, null]);
});

test.each(['android', 'ios'] as const)(
  'on a locked %s phone, whoever was deleted and came back by a call to the tablet rings, and whoever was restored is answered',
  async (os) => {
    const town = await openTown({ addressBook: true });
    const phone = await town.signIn('alice', { permissions: 'granted', os });
    await settled(phone);
    const tablet = await town.signIn('alice', { phone: 'tablet', permissions: 'granted' });
    await settled(tablet);
    await phone.nuvra.setAccountSetting('account.autoAnswerMode', true); // which iOS asks for
    await canBeWoken(phone);
    const [bob, dave] = [await stranger(town, BOB!), await stranger(town, DAVE!)];
    const localProperties = { autoanswer: true, caregiver: true };
    const tags = ['favorite', 'bypassdnd', ...Object.keys(localProperties)];
    for (const uri of [BOB!, DAVE!]) await edit(phone, uri, { displayName: `Mx ${uri}`, tags, localProperties });
    await settled(phone);
    await follow(tablet);
    await phone.nuvra.softDeleteContacts([BOB!, DAVE!]);
    await follow(tablet);
    expect(people(tablet)).toEqual([]);

    phone.loseNetwork();
    const call = await ring(dave, tablet);
    await ringsAt(tablet, 'dave');
    await hangUp(dave, call);
    await isAtRest(tablet);
    expect(people(tablet)).toHaveLength(1);
    await returns(phone);
    await phone.nuvra.restoreContacts([BOB!]);
    await follow(phone);
    await follow(tablet);
    for (const device of [phone, tablet]) expect(people(device)).toHaveLength(2);
    const { localProperties: rights, tags: marks } = phone.nuvra.lookupContact(DAVE!)!;
    expect(marks.filter((tag) => tags.includes(tag))).toEqual([]);
    expect(rights).toMatchObject({ autoanswer: false, caregiver: false, isStranger: true });
    tablet.putAway();

    for (const isOpen of [true, false]) {
      if (!isOpen) phone.close();
      phone.phone.lock();
      const unwanted = await ring(dave, phone);
      await ringsAt(phone, 'dave');
      await dave.ask('connection-ping', {});
      expect(phone.phone.view().calls).toMatchObject([{ state: 'ringing' }]);
      await hangUp(dave, unwanted);
      await expect.poll(() => phone.phone.view().calls, WAIT).toEqual([]);
      const wanted = await ring(bob, phone);
      await expect.poll(() => phone.phone.view().calls, WAIT).toMatchObject([{ state: 'active' }]);
      await hangUp(bob, wanted);
      await expect.poll(() => phone.phone.view().calls, WAIT).toEqual([]);
    }
  },
);

test('an iPhone in silence hears nobody whom another device has deleted, also where their card was edited since', async () => {
  const town = await openTown({ addressBook: true });
  const phone = await town.signIn('alice', { permissions: 'granted', os: 'ios' });
  await settled(phone);
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  await settled(tablet);
  await canBeWoken(phone);
  await phone.nuvra.toggleDnd();
  const writers = await Promise.all([BOB!, DAVE!].map((address) => stranger(town, address)));
  for (const uri of [BOB!, DAVE!]) await edit(phone, uri, { displayName: uri, tags: ['favorite', 'bypassdnd'] });
  await settled(phone);
  await follow(tablet);
  await tablet.nuvra.softDeleteContacts([BOB!, DAVE!]);
  await follow(phone);
  await edit(phone, DAVE!, { organization: 'Wailers' });
  phone.close();
  for (const writer of writers) await writer.say('alice', 'hi');
  const isSilent = (): unknown[] => phone.phone.view().notifications.map((notice) => Boolean(notice.isSilent));
  await expect.poll(isSilent, WAIT).toEqual([true, true]);
});

import { expect, test, vi } from 'vitest';
import type { Contact } from '../src/contacts/contact';
import { rowsOf } from '../src/foundation/database';
import { befriend, openTown } from './kit';
import { settled } from './kit/addressBook';
import { answer, dial, isAtRest, notesOf, refuse, ringsAt, talk } from './kit/calling';
import type { Handset } from './kit/Handset';
import { stopClock, passTime } from './kit/clock';
import { offlineAccount } from './offlineAccount';

const contactOf = ({ nuvra }: Handset, address: string): Contact => nuvra.lookupContact(address)!;
/** The server's history, as it comes some seconds after each call. */
const fetchHistory = ({ nuvra }: Handset): Promise<unknown> => nuvra.refreshAccountInfo({ force: true });

test('a call leaves one line on all devices of both people, whoever tells of it', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  const bob = await town.signIn('bob', { os: 'ios' });
  await befriend(alice, 'bob');
  await befriend(tablet, 'bob');
  await befriend(bob, 'alice');
  stopClock();
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  passTime(5000);
  alice.nuvra.hangupCall(alice.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice, bob);
  await expect.poll(() => notesOf(tablet)).toEqual([expect.stringMatching(/^Outgoing call \(0:05\)$/)]);
  for (const each of [alice, bob, tablet]) {
    each.nuvra._serverCallHistoryCache = null;
    await fetchHistory(each);
  }
  const ended = /audio call ended after 00:05$/;
  await expect.poll(() => notesOf(alice)).toEqual([expect.stringMatching(ended)]);
  await expect.poll(() => notesOf(bob)).toEqual([expect.stringMatching(ended)]);
  expect(await notesOf(tablet)).toHaveLength(1);
  // Nor does it come twice when messages are copied from one to the other.
  const idsAt = async ({ nuvra }: Handset): Promise<unknown[]> =>
    rowsOf(await nuvra.ExecuteQuery('select msg_id from messages where call_id is not null'));
  expect(await idsAt(tablet)).toEqual(await idsAt(alice));
  expect(contactOf(bob, alice.address).lastMessage).toMatch(/^Incoming call \(00:05\)$/);
});

test('a talk that is over at once was no missed call, also when the server tells of it first', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  await befriend(bob, 'alice');
  stopClock();
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  let write!: () => void;
  vi.spyOn(bob.nuvra, 'addHistoryEntry').mockReturnValue(new Promise((ready) => (write = ready)));
  alice.nuvra.hangupCall(alice.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice, bob);
  await fetchHistory(bob);
  await expect.poll(() => notesOf(bob)).toEqual(['Incoming call']);
  write();
  expect(bob.nuvra.state.missedCalls).toEqual([]);
});

test('a missed call is marked once, is gone once it was seen, and a declined one is none', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const bob = await town.signIn('bob', { os: 'ios' });
  await befriend(bob, 'alice');
  dial(alice, bob.address);
  await refuse(bob);
  await isAtRest(alice, bob);
  await fetchHistory(bob);
  expect(contactOf(bob, alice.address).tags).not.toContain('missed');

  dial(alice, bob.address);
  await ringsAt(bob);
  alice.nuvra.hangupCall(alice.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice, bob);
  await expect.poll(() => contactOf(bob, alice.address).tags).toContain('missed');
  bob.nuvra.selectContact(contactOf(bob, alice.address));
  await expect.poll(() => contactOf(bob, alice.address).tags).not.toContain('missed');
  bob.nuvra._serverHistory.isFirstImportOver = true;
  await fetchHistory(bob);
  await expect.poll(() => bob.nuvra._serverCallHistoryCache?.split(',').length).toBe(2);
  expect(contactOf(bob, alice.address)).toMatchObject({ unread: [], tags: expect.not.arrayContaining(['missed']) });
});

test('whoever calls for the first time, or from the graveyard, while the user sits in a room is among the missed calls', async () => {
  const town = await openTown();
  const [alice, carol, dora] = [await town.signIn('alice'), await town.signIn('carol'), await town.signIn('dora')];
  for (const name of ['bob', 'dora'] as const) await befriend(alice, name);
  await alice.nuvra.hardDeleteContacts([dora.address]);
  await expect.poll(() => alice.nuvra._serverCallHistoryCache).toBe('');
  void alice.nuvra.callKeepStartConference('tea@conference.alpha.test', { audio: true, video: false });
  await expect.poll(() => alice.nuvra.state.currentCall?.state).toBe('established');
  for (const caller of [carol, dora]) {
    dial(caller, alice.address);
    await expect.poll(() => alice.nuvra.lookupContact(caller.address)).not.toBeNull();
    const isMissed = (): boolean => contactOf(alice, caller.address).tags.includes('missed');
    await expect.poll(() => fetchHistory(alice).then(isMissed)).toBe(true);
  }
});

test('a number that is dialled as at home is in the list once, under its name in the phone book', async () => {
  const { nuvra } = await offlineAccount();
  await nuvra.loadNuvraContacts('test');
  nuvra.setState({ avatarNames: new Map([['+31612345678', 'Finn Visser']]) });
  await nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  for (const address of ['0612345678', '+31612345678']) await nuvra.addHistoryEntry(address, 'call'); // as it begins, and as it ends
  expect(nuvra.state.allContacts).toMatchObject([{ name: 'Finn Visser', uri: '+31612345678' }]);
});

test('calls that came while the phone was off are there once, and stay deleted', async () => {
  const town = await openTown();
  const at = Date.now() - 60_000;
  const calls = { received: [{ callId: 'away@call', peer: 'alice@alpha.test', name: 'Alice', at }] };
  const bob = await town.signIn('bob', { os: 'ios' });
  await befriend(bob, 'alice');
  await town.server.controls.seedAccount({ address: bob.address, password: 'Secret1x', calls });
  await fetchHistory(bob);
  await expect.poll(() => notesOf(bob)).toEqual(['Missed call']);
  await bob.nuvra.deleteMessages('alice@alpha.test', false, { incoming: true, outgoing: true });
  expect(await notesOf(bob)).toEqual([]);
  bob.nuvra._serverCallHistoryCache = null; // as after each start
  await fetchHistory(bob);
  await expect.poll(() => bob.nuvra._serverCallHistoryCache).toBe('away@call');
  expect(await notesOf(bob)).toEqual([]);
});

test('a room that was called from another device gets its name, and stands in the address book', async () => {
  const town = await openTown({ addressBook: true });
  const bob = await town.signIn('bob');
  const room = `garden@${bob.nuvra.state.defaultConferenceDomain}`;
  const contact = bob.nuvra.newContact(room)!;
  await bob.nuvra.saveNuvraContact(room, Object.assign(contact, { name: '' }), 'lookup');
  const calls = { placed: [{ callId: 'garden@call', peer: room, name: room, at: Date.now(), seconds: 60 }] };
  await town.server.controls.seedAccount({ address: bob.address, password: 'Secret1x', calls });
  await fetchHistory(bob);
  const noted = {
    name: 'garden',
    conference: true,
    direction: 'outgoing',
    remote_id: expect.stringMatching(/./) as string,
  };
  await expect.poll(() => contactOf(bob, room)).toMatchObject(noted);
});

test('a call that came while the phone had no network is among the missed ones soon after', async () => {
  const town = await openTown();
  const bob = await town.signIn('bob');
  const alice = await town.signIn('alice');
  await befriend(bob, 'alice');
  await expect.poll(() => bob.nuvra._serverCallHistoryCache).toBe(''); // he knows that nobody has called him yet
  bob.nuvra._serverHistory.isFirstImportOver = true;
  bob.loseNetwork();
  await town.server.controls.cutSockets(bob.address); // or a busy server would still let his phone ring
  dial(alice, bob.address);
  await expect.poll(() => alice.nuvra.state.currentCall?.state).toBe('proceeding');
  alice.nuvra.hangupCall(alice.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice);
  bob.regainNetwork();
  await expect.poll(() => notesOf(bob)).toEqual(['Missed call']);
  await expect.poll(() => contactOf(bob, alice.address)).toMatchObject({ tags: expect.arrayContaining(['missed']) });
  await expect.poll(() => bob.phone.view().badge).toBe(1);
});

test('a call that was declined on one phone is not missed on another, where the user signs in later', async () => {
  const town = await openTown({ addressBook: true });
  const bob = await town.signIn('bob', { os: 'ios' });
  const alice = await town.signIn('alice');
  await befriend(bob, 'alice');
  await settled(bob); // silent until then
  dial(alice, bob.address);
  await refuse(bob);
  await isAtRest(alice, bob);
  const tablet = await town.signIn('bob', { phone: 'tablet', isNew: true });
  await expect.poll(() => notesOf(tablet)).toEqual(['Missed call']); // the server doesn't know why nobody answered
  await expect.poll(() => tablet.nuvra._serverHistory.isFirstImportOver).toBe(true);
  expect(contactOf(tablet, alice.address)).toMatchObject({ unread: [], tags: expect.not.arrayContaining(['missed']) });
  expect(tablet.nuvra.state.missedCalls).toEqual([]);
});

import { expect, test, vi } from 'vitest';
import { addressOf, openTown, PASSWORD } from './kit';
import { memoryPhone } from './memoryPhone';
import { openApp } from './openApp';

test('a telephone link from another app fills the dial field and calls nobody', async () => {
  const town = await openTown();
  const { nuvra, phone } = await town.signIn('alice');
  const call = vi.spyOn(nuvra, 'callKeepStartCall');
  phone.openLink('tel:+41 (44) 123-45-67');
  const fields = (): string[] => [...document.querySelectorAll('input')].map(({ value }) => value);
  await expect.poll(fields).toContain('+41441234567');
  expect(nuvra.currentRoute).toBe('/ready');
  expect(call).not.toHaveBeenCalled();
});

test('the link to a room that the app makes leads there, also where the server does without a certificate', async () => {
  const { nuvra, phone } = await (await openTown()).signIn('alice');
  expect(nuvra.state.publicUrl).toMatch(/^http:/);
  phone.openLink(`${nuvra.state.publicUrl}/conference/tea`);
  await expect.poll(() => nuvra.state.remoteConferenceRoom).toBe('tea@conference.alpha.test');
});

test('a telephone link that opens the app is not lost on the way', async () => {
  const alice = memoryPhone('alice');
  alice.controls.openLink('tel:112');
  const { close, nuvra } = await openApp(alice);
  await expect.poll(() => nuvra.state.externalDialUri?.uri).toBe('112');
  close();
});

test('the dial field keeps the second of two links when the first is acknowledged late', async () => {
  const { close, nuvra } = await openApp(memoryPhone('alice'));
  nuvra.eventFromUrl('sip:bob@alpha.test');
  await expect.poll(() => nuvra.state.externalDialUri?.uri).toBe('bob@alpha.test');
  const first = nuvra.state.externalDialUri!.id;
  nuvra.eventFromUrl('sip:carol@alpha.test');
  nuvra.clearExternalDialUri(first);
  await expect.poll(() => nuvra.state.externalDialUri?.uri).toBe('carol@alpha.test');
  nuvra.clearExternalDialUri(nuvra.state.externalDialUri!.id);
  await expect.poll(() => nuvra.state.externalDialUri).toBeNull();
  close();
});

test('only a call that comes in holds back what the server says of the account', async () => {
  const { close, nuvra } = await openApp(memoryPhone('alice'));
  nuvra.eventFromUrl('https://alpha.test/call/bob');
  expect(nuvra.startedByPush).toBe(false);
  nuvra.eventFromUrl('nuvra://call/incoming/42/bob@alpha.test//Bob/video');
  expect(nuvra.startedByPush).toBe(true);
  close();
});

test('a link with broken percent signs is followed as it stands', async () => {
  const { close, nuvra } = await openApp(memoryPhone('alice'));
  const announce = vi.spyOn(nuvra, 'incomingCallFromPush');
  nuvra.eventFromUrl('nuvra://call/incoming/42/bob@alpha.test//100% Bob/video');
  expect(announce).toHaveBeenCalledWith('42', 'bob@alpha.test', '100% Bob', 'video');
  close();
});

test('a link that comes while the app is starting is followed as well', async () => {
  const alice = memoryPhone('alice');
  const { close, nuvra } = await openApp(alice, (phone) => ({
    ...phone,
    callScreen: { ...phone.callScreen, enableConnectionService: async () => alice.controls.openLink('tel:112') },
  }));
  await expect.poll(() => nuvra.state.externalDialUri?.uri).toBe('112');
  close();
});

test.each([
  ['a telephone link waits for who is signed in', 'tel:112', ['Route null -> /login', 'prefilling target 112']],
  ['a call does not', 'nuvra://call/incoming/42/b@a.test//B/audio', ['Incoming audio', 'Route null -> /login']],
])('when a link opens the app, %s', async (_, link, happenings) => {
  const alice = memoryPhone('alice');
  alice.controls.openLink(link);
  const { close, run } = await openApp(alice);
  const { documents, readText } = run.phone.files;
  const log = async (): Promise<string[]> =>
    (await readText(`${documents}/logs.txt`)).split('\n').filter((line) => /Incoming|prefilling|Route/.test(line));
  await expect.poll(log).toEqual(happenings.map((what) => expect.stringContaining(what)));
  close();
});

test("a web link that opens the app names somebody of the user's own domain", async () => {
  const phone = await (await openTown()).newPhone('alice');
  await phone.nuvra.handleSignIn(addressOf('dora'), PASSWORD);
  await phone.registered();
  phone.kill();
  phone.phone.openLink('https://web.test/call/erin');
  await phone.open();
  await expect.poll(() => phone.nuvra.state.targetUri).toBe('erin@beta.test');
});

test('somebody new who is met through the link that opens the app is kept', async () => {
  const alice = await (await openTown()).signIn('alice');
  alice.kill();
  alice.phone.openLink('nuvra://message//dave@alpha.test');
  await alice.open();
  await alice.registered();
  const { nuvra } = alice;
  await expect.poll(() => nuvra.state.selectedContact?.uri).toBe('dave@alpha.test');
  await expect.poll(() => nuvra.state.allContacts.map(({ uri }) => uri)).toContain('dave@alpha.test');
});

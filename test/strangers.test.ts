import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { RawClient } from '../server/testing/RawClient';
import { rowsOf } from '../src/foundation/database';
import { type Handset, openTown, PASSWORD, type Town } from './kit';
import { answer, canBeWoken, dial, ringsAt, talk } from './kit/calling';

const NUMBER = '+31612345678';
const allowed = { permissions: 'granted' } as const;
const TEA = 'tea@conference.alpha.test';

async function stranger({ server }: Town, address: string): Promise<RawClient> {
  await server.controls.seedAccount({ address, password: PASSWORD });
  const client = await RawClient.connect(server, address);
  await client.register(PASSWORD, 'phone');
  return client;
}

const textsOf = async ({ nuvra }: Handset, sender: string): Promise<Record<string, unknown>[]> =>
  rowsOf(await nuvra.ExecuteQuery('select content, metadata from messages where from_uri = ?', [sender]));

test('a text that names a file is a text, and what is taken back with it is the text alone', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const { files } = alice.platform;
  const photo = `${files.documents}/${alice.address}/bob@alpha.test/t1/wedding.jpg`;
  await files.makeFolder(photo.slice(0, photo.lastIndexOf('/')));
  await files.writeText(photo, 'the only copy');
  const mallory = await stranger(town, 'eve@beta.test');
  const message_id = randomUUID();
  const parties = { sender: { uri: mallory.account }, receiver: { uri: alice.address } };
  const metadata = JSON.stringify({ transfer_id: message_id, filename: 'Menu.pdf', local_url: photo, ...parties });
  await mallory.say('alice', 'Hi!', { message_id, metadata });
  await expect.poll(() => textsOf(alice, mallory.account)).toEqual([{ content: 'Hi!', metadata: '' }]);
  // As older versions have stored it.
  await alice.nuvra.ExecuteQuery('update messages set metadata = ? where msg_id = ?', [metadata, message_id]);
  const [shown] = await alice.nuvra.getMessages(mallory.account);
  expect(shown).toMatchObject({ text: 'Hi!', image: null });
  expect(shown!.metadata).not.toHaveProperty('filename');
  await alice.nuvra.deleteMessage(message_id, mallory.account);
  await expect.poll(() => textsOf(alice, mallory.account)).toEqual([]);
  expect(await files.readText(photo)).toBe('the only copy');
});

test('in a room, the record of a file says nothing, whatever id it takes', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  for (const { nuvra } of [alice, bob]) void nuvra.callKeepStartConference(TEA, { audio: true, video: false });
  for (const { nuvra } of [alice, bob]) await expect.poll(() => nuvra._visit?.conference.participants.length).toBe(1);
  const record = JSON.stringify({ filename: 'Menu.pdf', local_url: alice.platform.files.documents });
  const { conference } = bob.nuvra._visit!;
  conference.sendMessage(record, 'application/nuvra-file-transfer');
  conference.sendMessage('Look!', 'text/plain');
  const said = (): unknown[] =>
    alice.nuvra._visit!.chat.messages.map(({ metadata, text }) => metadata.filename ?? text);
  await expect.poll(said).toContain('Look!');
  expect(said()).not.toContain('Menu.pdf');
});

test.each([
  ['open', false],
  ['closed', true],
])("somebody elsewhere whose name is bob's number is not bob, while the app is %s", async (_, isClosed) => {
  const town = await openTown();
  const carol = await town.signIn('carol', { ...allowed, os: 'android' });
  const { nuvra } = carol;
  const bob = Object.assign(nuvra.newContact('bob@alpha.test', 'Bob')!, { uris: ['bob@alpha.test', NUMBER] });
  await nuvra.saveContactByUser({ ...bob, localProperties: { autoanswer: true } }, null);
  await expect.poll(() => nuvra.lookupContact(NUMBER)?.localProperties?.autoanswer).toBe(true);
  await canBeWoken(carol);
  const impostor = await stranger(town, '0031612345678@beta.test');
  await impostor.say('carol', 'It is me, Bob');
  const lastWords = (address: string): unknown => nuvra.lookupContact(address)?.lastMessage;
  await expect.poll(() => lastWords(impostor.account)).toBe('It is me, Bob');
  expect(lastWords('bob@alpha.test')).toBeFalsy();
  if (isClosed) carol.kill();
  await impostor.ask('account-call', {
    account: impostor.account,
    call: randomUUID(),
    target: carol.address,
    sdp: 'v=0',
    headers: [],
  } as never);
  expect(await ringsAt(carol)).toMatchObject({ name: 'Bob', state: 'ringing' });
});

test('a link during a call ends nothing and calls nobody', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', allowed), await town.signIn('bob', allowed)];
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  alice.phone.openLink('https://any.test/conference/lunch@conference.beta.test');
  alice.phone.openLink('nuvra://call/outgoing/1/+41900123456');
  await expect.poll(() => alice.nuvra.state.externalDialUri?.uri).toBe('+41900123456');
  await talk(alice, bob);
  expect(alice.nuvra.state).toMatchObject({ showConferenceModal: true, currentCall: { direction: 'outgoing' } });
  alice.nuvra.goBackToHomeFromCall();
  await expect.poll(() => document.body.textContent).toContain('Join conference');
});

test('who is dialled on the phone itself while the app is in the background is called', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', { ...allowed, os: 'android' }), await town.signIn('bob', allowed)];
  alice.phone.home();
  alice.phone.dial(bob.address);
  await answer(bob);
  await talk(alice, bob);
});

import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { OWN, takeOver } from '../../test/offlineAccount';
import { type Given, openReceiver } from '../../test/receiver';
import type { Nuvra } from '../core/Nuvra';

const BOB = 'bob@alpha.test';
const CAROL = 'carol@alpha.test';
const MALLORY = 'mallory@evil.test';
const sealed = (text: string): string => `-----BEGIN PGP MESSAGE-----\n${text}\n-----END PGP MESSAGE-----`;

const takers = [
  'applyMessagesBulkDelete',
  'applyFilesPurge',
  'savePublicKey',
  'handleRemotePrivateKey',
  '_handleAccountStorageMessage',
  '_handleCallDetailRecord',
  '_handleNuvraRequest',
  'saveIncomingLocation',
  'saveIncomingMessage',
] as const satisfies (keyof Nuvra)[];

const roads: [contentType: string, sender: string, taker: string, content?: string][] = [
  ['application/nuvra-storage-changed', OWN, '_handleAccountStorageMessage'],
  ['application/nuvra-api-token', OWN, '_handleAccountStorageMessage'],
  ['application/nuvra-messages-bulk-delete', 'Alice@Alpha.test', 'applyMessagesBulkDelete'],
  ['application/nuvra-messages-bulk-delete', MALLORY, 'nobody'],
  ['application/nuvra-files-purge', OWN, 'applyFilesPurge'],
  ['application/nuvra-files-purge', MALLORY, 'nobody'],
  ['text/plain', BOB, 'nobody', '?OTRv3?'],
  ['application/nuvra-contact-update', BOB, 'nobody'],
  ['text/pgp-public-key', BOB, 'savePublicKey'],
  ['text/pgp-private-key', OWN, 'handleRemotePrivateKey'],
  ['text/pgp-private-key', BOB, 'saveIncomingMessage'],
  ['application/nuvra-pointer', BOB, 'nobody'],
  ['application/nuvra-zrtp-negotiation', BOB, 'nobody'],
  ['application/nuvra-location-sharing', BOB, 'saveIncomingLocation', sealed('here')],
  ['application/nuvra-conversation-remove', BOB, 'nobody'],
  ['application/nuvra-conversation-read', BOB, 'nobody'],
  ['application/nuvra-message-remove', BOB, 'nobody'],
  ['message/imdn', BOB, 'nobody'],
  ['application/tesmo-call-detail-record', OWN, '_handleCallDetailRecord'],
  ['application/nuvra-request', BOB, '_handleNuvraRequest', sealed('{}')],
  ['text/plain', BOB, 'saveIncomingMessage'],
  ['image/png', BOB, 'saveIncomingMessage'],
];

test('every content type has its taker, and what only the own devices may ask is refused to others', async () => {
  const { hear, nuvra, phone } = await openReceiver();
  vi.spyOn(phone.pgp, 'decrypt').mockResolvedValue('{}');
  let called: string[] = [];
  for (const name of takers) vi.spyOn(nuvra, name).mockImplementation((() => void called.push(name)) as never);
  const taken: typeof roads = [];
  for (const [contentType, sender, , content = '{}'] of roads) {
    called = [];
    await hear(content, { contentType, sender });
    taken.push([contentType, sender, called.join() || 'nobody']);
  }
  expect(taken).toEqual(roads.map((road) => road.slice(0, 3)));
});

test('sealed bodies are opened side by side, and handled in the order in which they came', async () => {
  const { hear, nuvra, phone, values } = await openReceiver();
  const finish = new Map<string, (text: string) => void>();
  vi.spyOn(phone.pgp, 'decrypt').mockImplementation((armour) => new Promise((done) => finish.set(armour, done)));
  const announced: string[] = [];
  vi.spyOn(nuvra, 'notifyIncomingMessage').mockImplementation(({ id }) => void announced.push(id));
  const all = Promise.all([
    hear(sealed('one'), { id: 'one' }),
    hear(sealed('two'), { id: 'two' }),
    hear('three', { id: 'three' }),
  ]);
  await expect.poll(() => finish.size).toBe(2);
  finish.get(sealed('two'))!('second');
  finish.get(sealed('one'))!('first');
  await all;
  expect(announced).toEqual(['one', 'two', 'three']);
  expect(await values('select content from messages order by rowid')).toEqual(['first', 'second', 'three']);
});

test.each<[string, Error | null, string, string[]]>([
  ['without a private key', null, 'Cannot decrypt message, no private key', []],
  ['sealed for another key', new Error('wrong key'), 'Received message encrypted with wrong key', [BOB]],
])('a text %s leaves a note, and its sender hears that it failed', async (_, failure, note, keySentTo) => {
  const { hear, nuvra, phone, receipts, values } = await openReceiver();
  if (failure) vi.spyOn(phone.pgp, 'decrypt').mockRejectedValue(failure);
  else await changeState(nuvra, { keys: { public: '', private: '' }, keyEscrowChecked: true });
  const sent = vi.spyOn(nuvra, 'sendPublicKeyToUri');
  await hear(sealed('secret'), { id: 'm1', asked: [] });
  expect(receipts).toEqual([`error m1 to ${BOB}`]);
  expect(await values('select content from messages')).toEqual([note]);
  expect(sent.mock.calls.flat()).toEqual(keySentTo);
});

test.each([
  ['are still being read', null],
  ['are still on their way to a new phone', { public: '', private: '' }],
])('a text that comes while the keys %s waits for them', async (_, keys) => {
  const { hear, nuvra, phone, values } = await openReceiver();
  await changeState(nuvra, { keys });
  vi.spyOn(phone.pgp, 'decrypt').mockResolvedValue('hello');
  const heard = hear(sealed('secret'));
  await changeState(nuvra, { keys: { public: '', private: 'own key' } });
  await heard;
  expect(await values('select content from messages')).toEqual(['hello']);
});

test.each(['hear', 'hearOwn'] as const)(
  "%s: what is still being opened at sign-out is not the next account's",
  async (road) => {
    const { nuvra, phone, values, ...roads } = await openReceiver();
    let open = (_text: string): void => undefined;
    const opening = vi.spyOn(phone.pgp, 'decrypt').mockReturnValue(new Promise((opened) => (open = opened)));
    const heard = roads[road](sealed('secret'));
    await expect.poll(() => opening.mock.calls.length).toBe(1);
    await changeState(nuvra, { account: null });
    const next = await takeOver(nuvra, CAROL);
    await next.loadNuvraContacts('test');
    open('hello');
    await heard;
    expect(await values('select content from messages')).toEqual([]);
    expect(next.state.allContacts).toEqual([]);
  },
);

test('a message that is read elsewhere while it is still being opened here does not stay unread', async () => {
  const { hear, nuvra, phone } = await openReceiver();
  let open = (_text: string): void => undefined;
  vi.spyOn(phone.pgp, 'decrypt').mockReturnValue(new Promise((opened) => (open = opened)));
  const heard = hear('-----BEGIN PGP MESSAGE-----\n-----END PGP MESSAGE-----');
  nuvra.readConversation('bob@alpha.test');
  open('hello');
  await heard;
  await expect.poll(() => nuvra.lookupContact('bob@alpha.test')).toMatchObject({ lastMessage: 'hello', unread: [] });
});

test('a message that comes twice is stored, counted and announced once', async () => {
  const { hear, nuvra, values } = await openReceiver();
  const announced = vi.spyOn(nuvra, 'notifyIncomingMessage');
  const twice: Given = { id: 'm1' };
  await Promise.all([hear('hello', twice), hear('hello', twice)]);
  expect(await values('select content from messages')).toEqual(['hello']);
  expect(nuvra.lookupContact(BOB)?.unread).toEqual(['m1']);
  expect(announced).toHaveBeenCalledOnce();
});

test('an app that ends between contact and message counts the message once when it comes again', async () => {
  const { hear, nuvra, values } = await openReceiver();
  vi.spyOn(nuvra, '_insertMessageRow').mockRejectedValueOnce(new Error('The app has ended'));
  await hear('hello', { id: 'm1' });
  expect(await values('select unread_messages from contacts')).toEqual(['m1']);
  await hear('hello', { id: 'm1' });
  expect(await values('select unread_messages from contacts')).toEqual(['m1']);
  expect(await values('select msg_id from messages')).toEqual(['m1']);
});

test.each([
  ['an open', true],
  ['a closed', false],
])('in %s chat, a clock from another century or a few seconds ahead does not keep answers down', async (_, isOpen) => {
  const { hear, nuvra, values } = await openReceiver();
  if (isOpen) nuvra.selectChatContact(BOB);
  await hear('from the future', { at: Date.UTC(2090, 0, 1) });
  await hear('ahead', { at: Date.now() + 20_000 });
  const answer = { key: 'own', createdAt: new Date(), direction: 'outgoing', contentType: 'text/plain' } as const;
  await nuvra.sendMessage(BOB, { _id: 'own', text: 'answer', metadata: {}, user: {}, ...answer });
  expect((await nuvra.getMessages(BOB)).map(({ text }) => text)).toEqual(['answer', 'ahead', 'from the future']);
  const [latest] = await values('select max(unix_timestamp) from messages');
  expect(Number(latest)).toBeLessThan(Date.now() / 1000 + 60);
});

test('the key of who writes sealed is asked for at once', async () => {
  const { hear, nuvra, phone } = await openReceiver();
  vi.spyOn(phone.pgp, 'decrypt').mockResolvedValue('hello');
  const lookupPublicKey = vi.spyOn(nuvra.state.connection!, 'lookupPublicKey');
  await hear('hello');
  expect(lookupPublicKey).not.toHaveBeenCalled();
  await hear(sealed('hello'));
  expect(lookupPublicKey).toHaveBeenCalledWith(BOB);
});

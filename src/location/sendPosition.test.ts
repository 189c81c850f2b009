import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { idleConnection } from '../../test/idleConnection';
import { offlineAccount, OWN, takeOver } from '../../test/offlineAccount';
import type { Nuvra } from '../core/Nuvra';
import { LOCATION } from '../foundation/contentTypes';
import type { Account } from '../nuvrartc/types';
import { locationMessage } from './locationMessage';

const BOB = 'bob@alpha.test';
const CAROL = 'carol@alpha.test';
const place = { latitude: 52.37, longitude: 4.89 };

test.each<[string, (nuvra: Nuvra) => Promise<unknown>]>([
  [
    'A new position',
    (nuvra) => nuvra._sendLocationSharing(BOB, locationMessage('p1', { action: 'location', value: place })),
  ],
  ['One that has waited', (nuvra) => nuvra.sendPendingMessages()],
])('%s that is being sealed at sign-out is sent by nobody else', async (_, send) => {
  const { insert, message, nuvra, phone, values } = await offlineAccount();
  await insert('contacts', { contact_id: 'b', uri: BOB, public_key: 'key of bob' });
  const waiting = { to_uri: BOB, direction: 'outgoing', pending: 1, content_type: LOCATION };
  await message('waiting', OWN, { ...waiting, content: JSON.stringify(place) });
  await nuvra.loadNuvraContacts('test');
  const sendMessage = vi.fn();
  const signedIn = { account: { sendMessage } as Partial<Account> as Account, keys: { public: 'own', private: 'own' } };
  await changeState(nuvra, { ...signedIn, connection: idleConnection() });
  let seal = (_armour: string): void => undefined;
  const sealing = vi.spyOn(phone.pgp, 'encrypt').mockReturnValue(new Promise((sealed) => (seal = sealed)));
  const sent = send(nuvra);
  await expect.poll(() => sealing.mock.calls.length).toBe(1);

  await changeState(nuvra, { account: null });
  const next = await takeOver(nuvra, CAROL, { ...signedIn, connection: idleConnection() });
  await next.loadNuvraContacts('test');
  seal('sealed');
  await sent;
  expect(sendMessage).not.toHaveBeenCalled();
  expect(await values(`select msg_id from messages where account = '${CAROL}'`)).toEqual([]);
});

test('a position that is being sealed while its share is deleted is neither sent nor kept', async () => {
  const { insert, message, nuvra, phone, values } = await offlineAccount();
  await insert('contacts', { contact_id: 'b', uri: BOB, public_key: 'key of bob' });
  await message('share', OWN, { to_uri: BOB, direction: 'outgoing', content_type: LOCATION, related_msg_id: 'share' });
  await nuvra.loadNuvraContacts('test');
  await changeState(nuvra, { keys: { public: 'own', private: 'own' } });
  let seal = (_armour: string): void => undefined;
  const sealing = vi.spyOn(phone.pgp, 'encrypt').mockReturnValue(new Promise((sealed) => (seal = sealed)));
  const next = locationMessage('next', { action: 'location', messageId: 'share', isUpdate: true, value: place });
  const sent = nuvra._sendLocationSharing(BOB, next);
  await expect.poll(() => sealing.mock.calls.length).toBe(1);
  await nuvra.deleteMessage('share', BOB, false);
  seal('sealed');
  await sent;
  expect(await values(`select msg_id from messages where related_msg_id = 'share'`)).toEqual([]);
});

test('what has waited leaves under its own name, in its order', async () => {
  const { insert, message, nuvra, phone } = await offlineAccount();
  await insert('contacts', { contact_id: 'b', uri: BOB, public_key: 'key of bob' });
  const actions = ['location_start', 'location_update', 'location_once', 'meeting_request', 'meeting_start'];
  for (const action of actions) {
    const metadata = action.startsWith('meeting') ? '{"role":"inviter"}' : null;
    const waiting = { to_uri: BOB, direction: 'outgoing', pending: 1, content_type: LOCATION, metadata };
    const content = JSON.stringify(place);
    await message(action, OWN, { ...waiting, content, related_action: action, related_msg_id: action });
  }
  await nuvra.loadNuvraContacts('test');
  vi.spyOn(phone.pgp, 'encrypt').mockResolvedValue('sealed');
  const sendMessage = vi.fn<Account['sendMessage']>();
  const account = { sendMessage } as Partial<Account> as Account;
  await changeState(nuvra, { account, keys: { public: 'own', private: 'own' }, connection: idleConnection() });
  await nuvra.sendPendingMessages();
  const told = sendMessage.mock.calls.map(([, , , options]) => options?.metadata);
  expect(told).toMatchObject(actions.map((action) => ({ action })));
});

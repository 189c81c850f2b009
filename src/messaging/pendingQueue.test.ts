import { expect, test, vi } from 'vitest';
import { OWN, offlineAccount } from '../../test/offlineAccount';
import { NOT_YET } from '../foundation/notYet';

const BOB = 'bob@alpha.test';
const file = (more: object): string => JSON.stringify({ transfer_id: 'f', filename: 'a.png', ...more });

test('a sweep uploads waiting files, pays owed receipts and clears away what can never leave', async () => {
  const { nuvra, insert, values } = await offlineAccount();
  const done: string[] = [];
  for (const name of ['deleteRawMessage', 'deleteMessage', 'uploadFile', 'sendDispositionNotification'] as const) {
    const note = async (first: unknown, ...more: unknown[]): Promise<never> =>
      done.push([name, JSON.stringify(first), ...more].join(' ')) as never;
    vi.spyOn(nuvra, name).mockImplementation(note);
  }
  const mine = { from_uri: OWN, to_uri: BOB, direction: 'outgoing', pending: 1, unix_timestamp: 5 };
  const transfer = { ...mine, content_type: 'application/nuvra-file-transfer' };
  await insert('messages', { ...mine, msg_id: '', content_type: 'text/plain' });
  await insert('messages', { ...mine, msg_id: 'to-nobody', to_uri: '', content_type: 'text/plain' });
  await insert('messages', { ...transfer, msg_id: 'picture', metadata: file({}) });
  await insert('messages', { ...transfer, msg_id: 'recording', metadata: file({ call_recording: true }) });
  await insert('messages', { ...transfer, msg_id: 'broken', metadata: '{' });
  await insert('messages', { ...transfer, msg_id: 'in-a-room', to_uri: 'a@conference.alpha.test', metadata: file({}) });
  const theirs = { from_uri: BOB, to_uri: OWN, direction: 'incoming', content_type: 'text/plain', unix_timestamp: 5 };
  await insert('messages', { ...theirs, msg_id: 'unheard', received: 0, timestamp: '"2026-01-02T03:04:05.678Z"' });
  await insert('messages', { ...theirs, msg_id: 'heard', received: 1 });
  await insert('messages', { ...theirs, msg_id: 'hidden', received: 0, deleted: 1 });

  await Promise.all([nuvra.sendPendingMessages(), nuvra.sendPendingMessages()]);

  const receipt = {
    id: 'unheard',
    timestamp: '2026-01-02T03:04:05.678Z',
    sender: { uri: BOB },
    contentType: 'text/plain',
  };
  expect(done).toEqual([
    'deleteRawMessage 1',
    'deleteMessage "to-nobody"  false',
    `uploadFile ${file({})}`,
    `deleteMessage "broken" ${BOB}`,
    `sendDispositionNotification ${JSON.stringify(receipt)} delivered true`,
  ]);
  expect(await values(`select msg_id from messages where pending = 0`)).toEqual(['recording']);
});

test('while the contacts take too long to load, the key of a main address is read from where they are stored', async () => {
  const { nuvra, insert } = await offlineAccount();
  await insert('contacts', {
    contact_id: '1',
    remote_id: '',
    uri: BOB,
    uris: 'Robert@beta.test,+31201234567',
    public_key: 'key',
  });
  await new Promise<void>((set) => nuvra.setState({ contactsLoaded: false, allContacts: [] }, set));
  const keys = [BOB, 'Bob@Alpha.test', 'robert@beta.test', '+31201234567'].map((address) =>
    nuvra._publicKeyOf(address),
  );
  expect(await Promise.all(keys)).toEqual(['key', 'key', NOT_YET, NOT_YET]);
});

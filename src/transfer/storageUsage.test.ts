import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { OWN } from '../../test/offlineAccount';
import { openReceiver } from '../../test/receiver';

const BOB = 'bob@alpha.test';
const CAROL = 'carol@alpha.test';
const FILE = 'application/nuvra-file-transfer';

test('the list says what the files of somebody take, and nothing where there are none', async () => {
  const { insert, nuvra, phone } = await openReceiver();
  await insert('contacts', { contact_id: 'b', uri: BOB, uris: 'bob@work.test' });
  await insert('contacts', { contact_id: 'c', uri: CAROL });
  await nuvra.loadNuvraContacts('test', true);
  await expect.poll(() => nuvra.lookupContact(CAROL)).not.toBeNull();
  const shown = async (): Promise<unknown[]> => {
    await changeState(nuvra);
    return [BOB, CAROL].map((address) => nuvra.lookupContact(address)?.prettyStorage || '');
  };
  const folder = `${phone.files.documents}/${OWN}`;
  for (const path of [`${folder}/${BOB}/t1`, `${folder}/bob@work.test/t2`]) {
    await phone.files.makeFolder(path);
    await phone.files.writeBytes(`${path}/a.pdf`, new Uint8Array(1024));
  }
  await nuvra.getStorageUsage();
  expect(await shown()).toEqual(['2 KB', '']);
  nuvra.updateStorageForContact(CAROL, 0, 0); // her file was never loaded
  nuvra.updateStorageForContact(BOB, 4096, 0);
  expect(await shown()).toEqual(['0 B', '']);
  vi.spyOn(nuvra.owned, 'after').mockImplementation((_ms, run) => (run(), () => undefined));
  for (const address of [BOB, 'bob@work.test']) await nuvra._removeContactFiles(OWN, address);
  await expect.poll(shown).toEqual(['', '']);
});

test('a message says so when neither the server nor this phone has its file, unless it was freed on purpose', async () => {
  const { message, nuvra, phone, values } = await openReceiver();
  const [past, future] = ['2020-01-01T00:00:00.000Z', '2999-01-01T00:00:00.000Z'];
  const files = {
    gone: { until: past },
    here: { until: past },
    freed: { until: past, purged: true },
    fresh: { until: future },
  };
  for (const [id, more] of Object.entries(files)) {
    const parties = { sender: { uri: BOB }, receiver: { uri: OWN } };
    const transfer = { transfer_id: id, filename: 'a.pdf', url: 'https://files.test/a.pdf', ...parties, ...more };
    await message(id, BOB, { content_type: FILE, direction: 'incoming', metadata: JSON.stringify(transfer) });
  }
  await phone.files.makeFolder(`${phone.files.documents}/${OWN}/${BOB}/here`);
  await phone.files.writeText(`${phone.files.documents}/${OWN}/${BOB}/here/a.pdf`, 'content');
  await nuvra.getStorageUsage();
  const errors = await values(`select metadata ->> 'error' from messages order by msg_id`);
  expect(errors).toEqual([null, null, 'File has expired', null]);
});

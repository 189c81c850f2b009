import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { openReceiver } from '../../test/receiver';

const BOB = 'bob@alpha.test';
const CAROL = 'carol@alpha.test';

test('when only a part of a share goes out, the next try sends the rest and nothing twice', async () => {
  const { nuvra } = await openReceiver();
  const sent: string[] = [];
  let isFull = true;
  vi.spyOn(nuvra, 'sendMessage').mockImplementation(async (address, { text }) => {
    if (isFull && address === BOB && text === 'two') return false;
    sent.push(`${text} to ${address}`);
    return true;
  });
  const share = async (): Promise<string[]> => {
    await nuvra.shareContent();
    await changeState(nuvra);
    return sent.splice(0);
  };
  const items = ['one', 'two', 'three'].map((text) => ({ text }));
  nuvra._enterShareMode(items);
  await changeState(nuvra, { selectedContacts: [BOB, CAROL] });
  expect(await share()).toEqual([`one to ${BOB}`, ...items.map(({ text }) => `${text} to ${CAROL}`)]);
  isFull = false;
  expect(await share()).toEqual([`two to ${BOB}`, `three to ${BOB}`]);

  // The same once more is a new share.
  nuvra._enterShareMode(items);
  await changeState(nuvra, { selectedContacts: [BOB] });
  expect(await share()).toHaveLength(3);
});

test('what another app shares is there for whoever is next, when it is copied only after a change of accounts', async () => {
  const { nuvra, phone } = await openReceiver();
  const uri = `${phone.files.caches}/a note`;
  await phone.files.writeText(uri, 'Milk');
  const arriving = nuvra.handleAndroidShare({ items: [{ uri }], type: null, text: null, subject: null, uri: null });
  const next = nuvra.resetState();
  await arriving;
  expect(next.state).toMatchObject({ shareToContacts: true, sharedContent: [{ fileName: 'a note' }] });
});

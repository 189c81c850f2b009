import { expect, test } from 'vitest';
import { offlineAccount } from '../../test/offlineAccount';

const ELSEWHERE = '0031612345678@beta.test';

test('a number is called by its owner’s name, whichever server brings it, and proves nothing', async () => {
  const { insert, nuvra } = await offlineAccount();
  await insert('contacts', { contact_id: 'd', uri: 'dave@alpha.test', uris: '+31612345678', name: 'Dave' });
  await nuvra.loadNuvraContacts('test');
  expect(nuvra._callerAt(ELSEWHERE)?.name).toBe('Dave');
  expect(nuvra._callPeer(ELSEWHERE)).toBe('+31612345678');
  expect(nuvra.lookupContact(ELSEWHERE)).toBeNull();

  // Whoever writes from there is known under the whole address, and so are their calls.
  const writer = nuvra.lookupContact(ELSEWHERE, true, true)!;
  expect([writer.uri, writer.name]).toEqual([ELSEWHERE, ELSEWHERE]);
  expect([nuvra._callerAt(ELSEWHERE)?.name, nuvra._callPeer(ELSEWHERE)]).toEqual(['Dave', ELSEWHERE]);
  writer.tags = ['blocked'];
  expect([nuvra._refusalOf(ELSEWHERE), nuvra._refusalOf('+31612345678@alpha.test')]).toEqual(['blocked', null]);
});

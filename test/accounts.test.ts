import { expect, test } from 'vitest';
import { openTown } from './kit';

test('who signs in once is signed in after every start', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await alice.reopen();
  await alice.registered();
  expect(alice.nuvra.currentRoute).toBe('/ready');
});

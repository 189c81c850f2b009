/*
 * Runs the work due after a first sync against an offline account and counts two calls:
 * downloading the configuration and creating the test numbers. Numbers already present prevent the
 * download, and a download that yields something prevents the creation.
 */
import { expect, test, vi } from 'vitest';
import { offlineAccount } from '../../test/offlineAccount';

test.each([
  ['configured', [{ uri: 'echo@alpha.test', name: 'Echo' }], undefined, 0, 1],
  ['missing, and downloaded', [], {}, 1, 0],
  ['missing, and not to be had', [], undefined, 1, 1],
])('after the first sync, with test numbers %s', async (_how, testNumbers, downloaded, downloads, creations) => {
  const { nuvra } = await offlineAccount();
  // Waits for the callback of `setState`, so the new state is in place before it is read.
  await new Promise<void>((set) => nuvra.setState({ testNumbers, contactsLoaded: true }, set));
  const download = vi.spyOn(nuvra, 'downloadNuvraConfiguration').mockResolvedValue(downloaded as never);
  const create = vi.spyOn(nuvra, 'createTestNumbers').mockReturnValue();
  await nuvra.afterFirstSync();
  expect([download.mock.calls.length, create.mock.calls.length]).toEqual([downloads, creations]);
});

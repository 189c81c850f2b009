import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import { ImportDataModal } from './ImportDataModal';

const offer: Record<string, unknown> = {
  '/api/summary': { device: { useragent: 'A phone' } },
  '/api/calendar': { index: {} },
  '/api/idindex': { items: ['m1', 'm2'].map((id) => ({ id, day: '2026-03-05', contact: 'bob@alpha.test' })) },
  '/api/rows-bulk': { rows: [{ msg_id: 'm1' }, { msg_id: 'm2' }] },
};
const other = createServer(({ url = '' }, answer) => void answer.end(JSON.stringify(offer[url.split('?')[0]!] ?? {})));
const importMessageRows = vi.fn<() => Promise<number>>();
let screen: Drawn;

beforeEach(async () => {
  await new Promise<void>((listening) => other.listen(0, '127.0.0.1', listening));
  const server = `http://127.0.0.1:${(other.address() as AddressInfo).port}`;
  const offered = { server, key: 'KEY', enc: '' };
  const nothing = async (): Promise<void> => undefined;
  screen = await drawOnPhone(
    <ImportDataModal
      offered={offered}
      close={vi.fn()}
      beginDnd={nothing}
      endDnd={nothing}
      getLocalIds={async () => new Set()}
      getLocalContactUris={async () => new Set()}
      importMessageRows={importMessageRows}
      importContact={async () => true}
      saveImportedFile={async () => true}
      logImportedOrigin={async () => 0}
      showImported={nothing}
      importLasts={() => () => true}
    />,
  );
  await screen.waitFor('2 new of 2 will be added');
});
afterEach(async () => {
  await screen.leave();
  other.closeAllConnections();
  await new Promise((closed) => other.close(closed));
});

test('what a run has added stands only under what was chosen for it', async () => {
  importMessageRows.mockResolvedValue(2);
  await screen.press('Import 2');
  await screen.waitFor('Added 2 new · 0 already here');
  await screen.press('Files');
  await screen.waitFor('2 new of 2 will be added');
  expect(screen.text()).not.toContain('Added');
});

test('a message that can not be stored is no success', async () => {
  importMessageRows.mockRejectedValue(new Error('The disk is full'));
  await screen.press('Import 2');
  await screen.waitFor('Import failed: The disk is full');
  expect(screen.text()).not.toContain('Added');
});

import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import { DeleteFileTransfers } from './DeleteFileTransfers';
import { FreeUpSpaceModal } from './FreeUpSpaceModal';
import type { StoredTransfer } from './freeSpaceRules';

const BOB = 'bob@alpha.test';
const DAY_MS = 24 * 60 * 60 * 1000;

let screen: Drawn;
afterEach(() => screen.leave());

test('the files that match are counted, and exactly those are deleted', async () => {
  const [close, deleteFiles, count] = [vi.fn(), vi.fn(), vi.fn()];
  const dialog = (ids: string[], uri = BOB): React.ReactNode => (
    <DeleteFileTransfers
      show
      close={close}
      uri={uri}
      deleteFilesFunc={deleteFiles}
      getTransferedFiles={count}
      transferedFiles={{ [uri]: ids }}
      transferedFilesSizes={{ [uri]: 2048 }}
    />
  );
  screen = await drawOnPhone(dialog([]));
  expect(screen.find('Delete 0 files')?.ariaDisabled).toBe('true');
  await screen.press('Sent');
  await screen.press('Older than');
  await screen.press('1 week');
  const filter = { incoming: true, outgoing: false, period: expect.any(Date), periodType: 'before' };
  expect(count).toHaveBeenLastCalledWith(BOB, filter);
  expect(Date.now() - count.mock.lastCall![1].period.getTime()).toBeLessThan(7.1 * DAY_MS);
  await screen.press('Also delete remotely');
  await screen.draw(dialog(['a', 'b']));
  expect(screen.text()).toContain('2 files, 2 KB');
  await screen.press('Delete 2 files');
  expect(deleteFiles).toHaveBeenCalledWith(BOB, ['a', 'b'], true, filter);
  expect(close).toHaveBeenCalledOnce();

  await screen.draw(dialog([], 'room@conference.alpha.test'));
  expect(screen.find('Also delete remotely')).toBeNull();
});

test('freeing space says what goes, and then what went', async () => {
  const size = 3 * 1024 ** 2;
  const row: StoredTransfer = {
    id: 'a',
    contact: BOB,
    kind: 'image',
    size,
    timestamp: Date.now(),
    isLastCopy: false,
  };
  const rows = [
    row,
    { ...row, id: 'b', kind: 'video' as const, timestamp: Date.now() - 40 * DAY_MS, isLastCopy: true },
  ];
  const load = vi.fn().mockResolvedValueOnce({ rows, names: { [BOB]: 'Bob' } });
  load.mockResolvedValue({ rows: [row], names: {} });
  const free = vi.fn().mockResolvedValue({ freed: row.size, ids: ['b'], errors: 0, announced: true });
  screen = await drawOnPhone(<FreeUpSpaceModal show close={vi.fn()} loadInventory={load} freeUpSpace={free} />);
  await screen.waitFor('2 files, 6 MB');
  await screen.press('Bob');
  await screen.press('1 month');
  expect(screen.text()).toContain('1 file would be gone for good');
  await screen.press('Remove 3 MB');
  expect(free).toHaveBeenCalledWith(rows, { contact: BOB, olderThanDays: 30 }, true);
  await screen.waitFor('3 MB freedYour other devices follow.');
  expect(screen.find('Remove')?.ariaDisabled).toBe('true'); // another tap must not remove the rest
});

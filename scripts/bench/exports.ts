import { exportOperations } from '../../src/export';
import { ExportDataProvider } from '../../src/export/exportDataProvider';
import type { BenchRow } from './BenchRow';
import { accountWith } from './conversations';

export const exportRows: BenchRow[] = [
  {
    name: 'restore a backup onto an empty phone',
    async measure(size) {
      const nuvra = await accountWith(size, exportOperations);
      const { path } = await nuvra.backupMessages();
      await nuvra.ExecuteQuery('delete from messages');
      const start = performance.now();
      const { added } = await nuvra.restoreMessagesFromBackup(path!);
      if (added !== size) throw new Error('Messages are missing');
      return performance.now() - start;
    },
  },
  {
    name: 'first view of the export page',
    async measure(size) {
      const nuvra = await accountWith(size, exportOperations);
      const data = new ExportDataProvider(nuvra.state.accountId, 'bench', await nuvra._exportSource());
      const start = performance.now();
      await Promise.all([data.getSummary(), data.getCalendar(), data.getContactCounts()]);
      return performance.now() - start;
    },
  },
];

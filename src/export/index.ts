import { exportAnnouncements } from './announceExport';
import { backups } from './backups';
import { importingRows } from './importingRows';

export const exportOperations = [exportAnnouncements, backups, importingRows] as const;

import type { Row } from '../platform/database';

export const exportOfAccount = () => ({
  /** By backup file: the rows that the last look at it found missing here. */
  _msgRestoreCache: new Map<string, Row[]>(),
});

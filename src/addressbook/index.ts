import { accountStorage } from './accountStorage';
import { avatarWiring } from './avatarWiring';
import { bookSnapshots } from './snapshots';
import { changeNotices } from './notifying';
import { contactPayload } from './contactPayload';
import { deletedGroup } from './deletedGroup';
import { describedNumbers } from './describedNumbers';
import { memberNotes } from './memberNotes';
import { reconcileRuns } from './reconcileRun';
import { replication } from './replication';
import { retrying } from './retrying';
import { serverWrites } from './serverWrites';
import { storeIsStable } from './storeIsStable';

export const addressBookOperations = [
  accountStorage,
  avatarWiring,
  bookSnapshots,
  changeNotices,
  contactPayload,
  deletedGroup,
  describedNumbers,
  memberNotes,
  reconcileRuns,
  replication,
  retrying,
  serverWrites,
  storeIsStable,
] as const;

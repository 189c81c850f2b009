import type { Nuvra } from '../core/Nuvra';
import { timestampedLog } from '../foundation/log';
import { capitalizeGroup, groupKey } from '../foundation/uriRules';
import type { Contact } from '../contacts/contact';
import { isSameAddress } from '../contacts/conversationRows';
import type { ServerContact, ServerGroup } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { fileRooms, moveToReservedIds, repairAddresses } from './addressRepair';
import { findServerOnly, importContacts, isNotPut, putLocalContacts } from './contactImport';
import {
  adoptContacts,
  buryOrphans,
  finalizePurged,
  lostBook,
  nameRooms,
  relinkOrphans,
  reviveTombstones,
} from './contactReconcile';
import { logContactsTable } from './contactsTable';
import { describeNumbers } from './describedNumbers';
import { foldDuplicates } from './duplicateFold';
import { foldGroups, logGroups, mirrorGroups, stampKinds, workingGroups } from './groupHygiene';
import {
  adoptGroups,
  deleteStaleGroups,
  followDepartures,
  type LocalGroups,
  localGroups,
  putGroups,
  stripDeletedGroups,
} from './groupMembership';
import { noteMembers } from './memberNotes';
import { AccountChanged, Pass } from './Pass';

/**
 * Brings the contacts, their groups and the server's address book into agreement. Each step works on what the ones before it
 * have left: the book shows own writes at once.
 */
export async function reconcilePass(root: Nuvra, isStale: () => boolean): Promise<void> {
  const book = root._serverBook();
  const account = root.state.accountId;
  if (!book || !account) return;
  const pass = new Pass(root, book, account, root._abFetchedAccount === account, isStale);
  try {
    if (!(await acceptSnapshot(pass))) return;
    await Promise.all([root._abQueue, root._abSeen, root._abSeenContacts].map((kept) => kept.open()));
    await root._abAddressIndex().prepare(book.contacts, () => pass.next());
    await runSteps(pass);
    await finish(pass);
  } catch (error) {
    if (error instanceof AccountChanged) return timestampedLog(error.message);
    console.log('[ab] syncGroupsTable error', (error as Error).message);
    if (pass.reload) await root.loadNuvraContacts('post-ab-import', true); // or they would be imported again
  }
}

/**
 * A server that has lost its contacts must not take those of the phone along: the own contact at least is always there, and under
 * the same id, also when somebody has begun a new book by now.
 */
async function acceptSnapshot(pass: Pass): Promise<boolean> {
  const { account, book, cards, isFetched, root } = pass;
  const linked = cards.filter(({ remote_id }) => remote_id);
  const own = linked.find(({ uri }) => isSameAddress(uri, account));
  const isEmpty = book.contacts.length === 0 && linked.length > 0;
  const isAnother = isFetched && own !== undefined && !book.getContact(own.remote_id!);
  if (isEmpty || isAnother) await phone.keyValue.set(lostBook(account), '1');
  pass.isBookLost = (await phone.keyValue.get(lostBook(account))) !== null;
  root._abSnapshotAnomaly = isEmpty;
  if (isEmpty) {
    timestampedLog(
      `[ab] [get] ANOMALY: ${book.groups.length === 0 ? 'empty' : 'damaged'} server snapshot (0 contacts, ${book.groups.length} groups) while ${cards.length} local contacts exist (${linked.length} server-linked) — treating as FAILED FETCH, skipping reconciliation`,
    );
    return false;
  }
  await describeNumbers(pass);
  // What an earlier run has left on the phone says nothing about the server.
  if (isFetched) root._abServerFetched = true;
  return true;
}

/** A step whose failure stops nothing else. */
async function guarded(what: string, step: () => unknown): Promise<void> {
  try {
    await step();
  } catch (error) {
    if (error instanceof AccountChanged) throw error;
    console.log(`[ab] ${what} error`, (error as Error).message);
  }
}

async function runSteps(pass: Pass): Promise<void> {
  const { book, isFetched, root } = pass;
  await mirrorGroups(pass);
  await guarded('contacts-table', () => logContactsTable(pass));
  await guarded('fold-dup', () => foldDuplicates(pass));
  await relinkOrphans(pass);
  await adoptContacts(pass);
  await guarded('group-list', () => logGroups(pass));
  await guarded('group-kinds', () => stampKinds(pass));
  await guarded('group-fold', () => foldGroups(pass));

  const notPut = (await pass.usableCards()).filter((card) => isNotPut(pass, card));
  // An earlier copy of the book is no reason to bring anybody back, or to delete them.
  if (isFetched) await reviveTombstones(pass);
  const serverOnly = await findServerOnly(pass);
  await pass.next();
  root._abServerUriSet = new Set(book.contacts.flatMap((contact) => pass.index.addressesOf(contact)));
  if (isFetched) {
    await finalizePurged(pass);
    await buryOrphans(pass, await pass.usableCards());
  }
  await nameRooms(pass, await pass.usableCards());
  await repairAddresses(pass);
  await fileRooms(pass);
  await moveToReservedIds(pass);
  await followDepartures(pass);

  const groups = workingGroups(pass);
  const local = await localGroups(pass, groups);
  logSummary({ book, groups, local, notPut, serverOnly, firstAddress: (one) => pass.index.addressesOf(one)[0] });
  await deleteStaleGroups(pass, local);
  await importContacts(pass, serverOnly);
  await putLocalContacts(pass, notPut);
  await guarded('put local-only groups', async () => putGroups(pass, await localGroups(pass, workingGroups(pass))));
  await adoptGroups(pass);
  await guarded('seen-groups reconcile', () => stripDeletedGroups(pass, groups.map(groupKey), local.localOnly));
}

async function finish(pass: Pass): Promise<void> {
  const { account, book, isFetched, root } = pass;
  await pass.next();
  root._abScheduleFlushPendingPut();
  if (pass.reload) await root.loadNuvraContacts('post-ab-import', true);
  await pass.next();
  if (!isFetched) return;
  if (book.groups.length > 0) await noteMembers(root, workingGroups(pass));
  root._abMarkImportFinished(account);
}

interface Summary {
  book: Pass['book'];
  groups: readonly ServerGroup[];
  local: LocalGroups;
  notPut: readonly Contact[];
  serverOnly: readonly ServerContact[];
  firstAddress(contact: ServerContact): string | undefined;
}

function logSummary({ book, firstAddress, groups, local, notPut, serverOnly }: Summary): void {
  const differences = [notPut, serverOnly, local.serverOnly, local.localOnly].map((set) => set.length);
  if (differences.every((count) => count === 0))
    return timestampedLog(`[ab] [get] in sync (${book.contacts.length} contacts, ${groups.length} groups)`);
  const [a, b, c, d] = differences;
  timestampedLog(
    `[ab] [get] OUT OF SYNC — contacts(local-not-put=${a} server-only=${b}) groups(server-only=${c} local-only=${d})`,
  );
  if (notPut.length > 0) timestampedLog('[ab] [get]   not-put:', notPut.map(({ uri }) => uri).join(', '));
  if (serverOnly.length > 0)
    timestampedLog('[ab] [get]   server-only:', serverOnly.map((one) => firstAddress(one) ?? one.id).join(', '));
  for (const key of local.serverOnly) {
    const group = groups.find((one) => groupKey(one) === key);
    const addresses = (group?.contacts ?? []).flatMap((member) => firstAddress(member) ?? []);
    timestampedLog(
      `[ab] [get]   group server-only: "${capitalizeGroup(group?.name ?? key)}" id=${group?.id ?? '?'} members=${addresses.length} uris=[${[...new Set(addresses)].join(', ')}]`,
    );
  }
  if (local.localOnly.length > 0) timestampedLog('[ab] [get]   group local-only:', local.localOnly.join(', '));
}

import { timestampedLog } from '../foundation/log';
import { capitalizeGroup, groupKey, isPurgeGroup } from '../foundation/uriRules';
import type { ServerContact, ServerGroup, ServerUri } from '../nuvrartc/types';
import { attributeText, canonicalServerContact } from './contactIdentity';
import { writeGroup } from './groupReplication';
import type { Pass } from './Pass';

const DELETED_ID = '_deleted';
const MESSAGES_ID = '_messages';

/** Contacts on the server that share an address are one person: one of them takes over what the others have. */
export async function foldDuplicates(pass: Pass): Promise<void> {
  for (const cluster of await findClusters(pass)) {
    await pass.next();
    await foldCluster(pass, cluster);
  }
}

async function findClusters(pass: Pass): Promise<ServerContact[][]> {
  const { index } = pass;
  const underway = new Set(pass.cards.flatMap((card) => (pass.isUnderway(card) && card.remote_id) || []));
  const clusters = new Map<string, ServerContact[]>();
  for (const contact of pass.book.contacts) {
    await pass.next();
    const [main, ...others] = index.addressesOf(contact);
    if (!main) continue;
    const holders = index.find(main);
    if (holders.length < 2) continue;
    // Who has no name, and no address that the other lacks, is the other.
    const heir = isNamed(pass, contact)
      ? undefined
      : holders.find(
          (one) =>
            one !== contact &&
            mainOf(index, one) !== main &&
            others.every((address) => index.addressesOf(one).includes(address)),
        );
    const key =
      heir && !holders.some((one) => one !== contact && mainOf(index, one) === main) ? mainOf(index, heir) : main;
    clusters.set(key, [...(clusters.get(key) ?? []), contact]);
    if (heir && key !== main && !clusters.get(key)!.includes(heir)) clusters.get(key)!.push(heir);
  }
  const found = [...clusters.values()].map((cluster) =>
    [...new Set(cluster)].sort((one, other) => (one.id < other.id ? -1 : 1)),
  );
  // Perhaps the address is just moving from one to the other.
  return found.filter((cluster) => cluster.length > 1 && !cluster.some(({ id }) => underway.has(id)));
}

const mainOf = (index: Pass['index'], contact: ServerContact): string => index.addressesOf(contact)[0] ?? '';

function isNamed({ rules }: Pass, contact: ServerContact): boolean {
  const name = contact.name.trim().toLowerCase();
  const addresses = contact.uris.flatMap(({ uri }) => [uri.trim().toLowerCase(), rules.normServerUri(uri)]);
  return name !== '' && !addresses.includes(name);
}

async function foldCluster(pass: Pass, [keeper, ...losers]: ServerContact[]): Promise<void> {
  const { book, root, rules } = pass;
  if (!keeper) return;
  const notes: string[] = [];
  const merged = mergedContact(pass, keeper, losers, notes);
  const isRewritten = notes.length > 0;
  const edits = groupEdits(pass, keeper, losers, merged, notes);
  timestampedLog(
    `[ab] [heal] fold-dup: keep ${keeper.id} "${merged.name}" drop ${losers.map(({ id }) => id).join(',')}${notes.length > 0 ? ` -- ${notes.join('; ')}` : ''}`,
  );
  const change = { kind: 'contact', id: keeper.id };
  const label = `updateContact ${keeper.id} (fold-dup keeper)`;
  const isWritten =
    !isRewritten || (await root._abExecWhy('merge', label, (done) => book.updateContact(merged, done), change));
  if (!isWritten) return timestampedLog(`[ab] [heal] fold-dup: cannot update ${keeper.id}, leaving this cluster alone`);

  const ids = new Set(losers.map(({ id }) => id));
  for (const card of pass.cards.filter(({ remote_id }) => ids.has(remote_id ?? ''))) {
    timestampedLog('[ab] [get] fold-dup: relinked', rules.normalizeUri(card.uri), '→', keeper.id);
    await root.changeContact(card.id, () => ({ remote_id: keeper.id }), 'addressbook-foldlink');
    pass.reload = true; // others may be linked to it already
  }
  for (const { group, ...change } of edits) {
    const outcome = await writeGroup(root, group, { ...change, note: 'fold-dup', reason: 'merge' });
    // The groups of whoever is deleted now would be lost.
    if (outcome !== 'done') return;
  }
  for (const { id } of losers) {
    const reason = `deleteContact ${id} (fold-dup loser of ${keeper.id})`;
    await root._abExecWhy('merge', reason, (done) => book.deleteContact(id, done), { kind: 'contact', id });
  }
}

/** The one that stays, with all addresses and the best name. */
function mergedContact(
  pass: Pass,
  keeper: ServerContact,
  losers: readonly ServerContact[],
  notes: string[],
): ServerContact {
  const { rules } = pass;
  const canonical = canonicalServerContact(rules, keeper);
  const uris = new Map(canonical.uris.map((entry): [string, ServerUri] => [entry.uri, entry]));
  for (const loser of losers) {
    for (const entry of canonicalServerContact(rules, loser).uris) {
      if (uris.has(entry.uri)) continue;
      uris.set(entry.uri, { ...entry, default: false });
      notes.push(`+uri ${entry.uri} ${loser.id}`);
    }
  }
  const stampOf = (contact: ServerContact): string => `${attributeText(contact, 'modified_at')}|${contact.id}`;
  const named = isNamed(pass, keeper) ? [] : losers.filter((one) => isNamed(pass, one));
  const [latest] = named.toSorted((one, other) => (stampOf(one) > stampOf(other) ? -1 : 1));
  const name = latest?.name ?? (keeper.name || canonical.name);
  if (latest) notes.push(`name "${keeper.name}" → "${name}" ${latest.id}`);
  return { ...canonical, name, uris: [...uris.values()] };
}

interface GroupEdit {
  group: ServerGroup;
  joining: readonly ServerContact[];
  leaving: readonly ServerContact[];
}

/** Who stays takes the others' places, but in no trash and on no block list. */
function groupEdits(
  { book, rules }: Pass,
  keeper: ServerContact,
  losers: readonly ServerContact[],
  merged: ServerContact,
  notes: string[],
): GroupEdit[] {
  const groups = book.groups.filter(({ id, name }) => id && !isPurgeGroup(name));
  const isRoom = merged.uris.some(({ uri }) => rules.isConferenceUri(uri));
  return groups.flatMap((group): GroupEdit[] => {
    const ids = new Set(group.contacts.map(({ id }) => id));
    const former = losers.filter(({ id }) => ids.has(id));
    const isMember = ids.has(keeper.id);
    const leaving = [...former];
    const joining: ServerContact[] = [];
    if (group.id === DELETED_ID && isMember && former.length < losers.length) {
      leaving.push(keeper);
      notes.push(`-group ${capitalizeGroup(group.name)}`);
    }
    if (former.length > 0 && !isMember) {
      if (groupKey(group) === 'blocked')
        timestampedLog(
          `[ab] [heal] fold-dup: ${former.map(({ id }) => id).join(',')} in Blocked, ${keeper.id} is not: not merged, block it by hand if it should be`,
        );
      else if (group.id !== DELETED_ID && !(group.id === MESSAGES_ID && isRoom)) {
        joining.push(merged);
        notes.push(`+group ${capitalizeGroup(group.name)}`);
      }
    }
    return leaving.length + joining.length > 0 ? [{ group, joining, leaving }] : [];
  });
}

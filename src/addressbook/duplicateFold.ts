import type { ContactChange } from '../contacts/changeContact';
import type { Contact } from '../contacts/contact';
import { isDeletedContact } from '../contacts/deletionMarks';
import { timestampedLog } from '../foundation/log';
import { capitalizeGroup, groupKey, isPurgeGroup } from '../foundation/uriRules';
import type { ServerContact, ServerGroup, ServerUri } from '../nuvrartc/types';
import { attributeText, canonicalServerContact, defaultEntry } from './contactIdentity';
import { areOne, groupedByPerson, haveSameMain, type Listed } from './duplicates';
import { deletedPeople, hasStar } from './groupTags';
import { writeGroup } from './groupReplication';
import type { Pass } from './Pass';

const DELETED_ID = '_deleted';
const MESSAGES_ID = '_messages';

/** As they are once the user has chosen them. */
const SWITCHES = [
  ['bypassdnd', true],
  ['caregiver', true],
  ['muted', true],
  ['read_receipts', false],
] as const;

/** Several contacts on the server may be one person: one of them takes over what the others have. */
export async function foldDuplicates(pass: Pass): Promise<void> {
  const underway = new Set(pass.cards.flatMap((card) => (pass.isUnderway(card) && card.remote_id) || []));
  for (const person of groupedByPerson(await findSuspects(pass))) {
    await pass.next();
    const contacts = person.map(({ contact }) => contact);
    // Perhaps the address is just moving from one to the other.
    if (contacts.length > 1 && !contacts.some(({ id }) => underway.has(id))) await foldCluster(pass, contacts);
  }
}

/** Those whose main address somebody else lists too. */
async function findSuspects(pass: Pass): Promise<Listed[]> {
  const { index } = pass;
  const suspects = new Map<string, Listed>();
  for (const contact of pass.book.contacts) {
    await pass.next();
    if (index.addressesOf(contact).every((address) => index.find(address).length < 2)) continue;
    const one = listed(pass, contact);
    const others = one.mains.flatMap((main) => index.find(main)).filter(({ id }) => id !== contact.id);
    for (const other of others.map((holder) => listed(pass, holder)))
      if (haveSameMain([one], [other]) || areOne([one], [other]))
        for (const suspect of [one, other]) suspects.set(suspect.contact.id, suspect);
  }
  return [...suspects.values()];
}

function listed({ index, rules }: Pass, contact: ServerContact): Listed {
  const addresses = index.addressesOf(contact);
  const isChosen = contact.default_uri || contact.uris.some((entry) => entry.default);
  const mains = isChosen
    ? addresses.slice(0, 1)
    : [...addresses.slice(0, 1), rules.normServerUri(contact.uris[0]?.uri ?? '')];
  const repeated = addresses.filter((address) => rules.isUriEcho(contact.name, address));
  return { contact, addresses, mains, name: contact.name.trim(), repeated };
}

function isNamed({ rules }: Pass, contact: ServerContact): boolean {
  const name = contact.name.trim().toLowerCase();
  const addresses = contact.uris.flatMap(({ uri }) => [uri.trim().toLowerCase(), rules.normServerUri(uri)]);
  return name !== '' && !addresses.includes(name);
}

const isTyped = ({ attributes }: ServerContact): boolean => attributes['named'] === true;
const isStranger = ({ attributes }: ServerContact): boolean => attributes['stranger'] === true;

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

  const pictured = keeper.avatar ? undefined : losers.find(({ avatar }) => avatar);
  if (pictured) await root._avatarHandOn(pictured.id, keeper.id);

  const ids = new Set(losers.map(({ id }) => id));
  const cards = pass.cards.filter(({ remote_id }) => ids.has(remote_id ?? ''));
  await handAutoAnswerOn(pass, cards, keeper);
  for (const card of cards) {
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

/** Only this phone knows whose calls it answers by itself. Another one may have taken the star, without which nobody is answered. */
async function handAutoAnswerOn(
  { book, cards, root }: Pass,
  from: readonly Contact[],
  { id }: ServerContact,
): Promise<void> {
  const heir = cards.find(({ remote_id }) => remote_id === id);
  const isAnswered = (card: Contact): boolean =>
    card.localProperties?.autoanswer === true && !isDeletedContact(card) && hasStar(book.groups, card.remote_id!);
  if (!heir || isDeletedContact(heir) || !from.some(isAnswered)) return;
  const autoanswer = true;
  const change = ({ localProperties }: Contact): ContactChange => ({
    localProperties: { ...localProperties, autoanswer },
  });
  await root.changeContact(heir.id, change, 'addressbook-foldlink');
}

/** The one that stays, with all addresses, the best name, and what else it lacked. */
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
  // A name that the user has typed holds over one that somebody calls themselves by.
  const typed = isTyped(keeper) ? [] : losers.filter(isTyped);
  const named = typed.length > 0 || isNamed(pass, keeper) ? typed : losers.filter((one) => isNamed(pass, one));
  const [latest] = named.toSorted((one, other) => (stampOf(one) > stampOf(other) ? -1 : 1));
  const name = latest?.name ?? (keeper.name || canonical.name);
  if (latest) notes.push(`name "${keeper.name}" → "${name}" ${latest.id}`);
  const attributes: Record<string, unknown> = { ...canonical.attributes, ...(typed.length > 0 && { named: true }) };
  for (const field of ['organization', 'email']) {
    const owner = [keeper, ...losers].find((one) => attributeText(one, field));
    if (!owner || owner === keeper) continue;
    attributes[field] = attributeText(owner, field);
    notes.push(`+${field} ${owner.id}`);
  }
  const isOwn = uris.has(pass.account); // whose switches are the account's
  const giver = takeRights(pass, [keeper, ...losers], isOwn ? keeper : latest, attributes, notes);
  return { ...canonical, ...withMain([...uris.values()], pass.index.addressesOf(giver)[0]), name, attributes };
}

/**
 * Who gives the name says what somebody may do, and how they are reached; but whoever is deleted gets their rights back only when
 * the user restores them. Answers who it was.
 */
function takeRights(
  { book }: Pass,
  everybody: readonly [ServerContact, ...ServerContact[]],
  named: ServerContact | undefined,
  attributes: Record<string, unknown>,
  notes: string[],
): ServerContact {
  const [keeper] = everybody;
  const deleted = deletedPeople(book.groups);
  const present = everybody.filter(({ id }) => !deleted.has(id));
  const areStrangers = (present.length > 0 ? present : everybody).every(isStranger);
  if (areStrangers !== isStranger(keeper)) notes.push(areStrangers ? 'a stranger' : 'known');
  if (areStrangers) attributes['stranger'] = true;
  else delete attributes['stranger'];
  const giver = [named, keeper, ...present].find((one) => one && present.includes(one)) ?? keeper;
  if (giver === keeper) return keeper;
  notes.push(`main address and rights ${giver.id}`);
  const isChosen = present.includes(keeper) && !isStranger(keeper);
  for (const [right, isOn] of SWITCHES)
    if (right in giver.attributes && !(isChosen && attributes[right] === isOn))
      attributes[right] = giver.attributes[right];
  return giver;
}

function withMain(uris: readonly ServerUri[], main?: string): Pick<ServerContact, 'default_uri' | 'uris'> {
  const chosen = uris.find(({ uri }) => uri === main) ?? uris.find((entry) => entry.default);
  return {
    uris: uris.map((entry) => ({ ...entry, default: entry === chosen })),
    default_uri: chosen ? defaultEntry(chosen) : null,
  };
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

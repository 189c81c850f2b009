import type { ContactChange } from '../contacts/changeContact';
import type { Contact } from '../contacts/contact';
import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import type { ServerContact } from '../nuvrartc/types';
import { logAdoption } from './adoptionLog';
import { flagsHere, flagsThere, turned } from './privacyFlags';
import {
  asOnServer,
  changeTo,
  factsOfCard,
  factsOnServer,
  flagsOf,
  NO_FACTS,
  type SharedFacts,
  withOwnChanges,
} from './sharedFacts';

export interface Meeting {
  /** What the card takes over. */
  change: ContactChange;
  /** What the account's settings take over from its own contact. */
  switches: [setting: string, value: boolean][];
  /** What the server says. */
  theirs: SharedFacts;
  /** Something is switched on here, and not there. */
  isAhead: boolean;
}

/** Compares what was last seen on the server, what the card says, and what the server says now. */
export function meet(root: Nuvra, card: Contact, contact: ServerContact): Meeting {
  const { _abRules: rules, state } = root;
  const isOwn = isSameAddress(card.uri, state.accountId);
  const privacy = state.accountSetting['privacy'] ?? {};
  const mine = factsOfCard(rules, card, isOwn ? flagsHere(privacy) : undefined);
  const seen = root._abSeenContacts.of(card.id, contact.id);
  const theirs = factsNow(root, contact, { ...(seen ?? NO_FACTS), flags: mine.flags }, isOwn);
  const isChangedHere = root._abQueue.has(rules.normalizeUri(card.uri));
  const facts = isChangedHere ? withOwnChanges(seen, mine, theirs) : asOnServer(seen, mine, theirs);
  // The account's address only stands in for an e-mail address that nobody has told yet.
  if (isOwn && !seen?.email && theirs.email && mine.email === state.accountId) facts.email = theirs.email;
  if (card.remote_id !== contact.id) {
    // What was switched on before the two have met is the user's.
    facts.flags = [...new Set([...mine.flags, ...facts.flags])];
    // Who was not named here may only have written from a further number: the server knows the main address. Of several, the
    // user has chosen.
    if (!mine.flags.includes('named') && mine.addresses.length === 1) facts.main = theirs.main;
  }
  return {
    change: changeTo(rules, card, facts, isOwn),
    switches: isOwn ? turned(privacy, mine.flags, facts.flags) : [],
    theirs,
    isAhead: facts.flags.some((flag) => !theirs.flags.includes(flag)),
  };
}

function factsNow(root: Nuvra, contact: ServerContact, before: SharedFacts, isOwn: boolean): SharedFacts {
  const addresses = root._abAddressIndex().addressesOf(contact);
  const flags = isOwn ? flagsThere(contact.attributes, root.state.accountSetting['privacy'] ?? {}) : undefined;
  return factsOnServer(root._abRules, contact, addresses, before, flags);
}

/** From now on, what the card says otherwise than this contact is the user's. To be stored by the caller. */
export function noteSeen(root: Nuvra, card: Contact, contact: ServerContact): void {
  const isOwn = isSameAddress(card.uri, root.state.accountId);
  const facts = factsNow(root, contact, { ...NO_FACTS, flags: flagsOf(card) }, isOwn);
  root._abSeenContacts.note(card.id, contact.id, facts);
}

/** For a card that was just made from the server's contact. The account's settings take over the own one later. */
export function noteTaken(root: Nuvra, card: Contact): void {
  const contact = root._serverBook()?.getContactOnServer(card.remote_id ?? '');
  if (contact && !isSameAddress(card.uri, root.state.accountId)) noteSeen(root, card, contact);
}

/**
 * The card takes over what others have changed on the server, and keeps what the user has changed here. At the end, nothing
 * newer is known of the server.
 */
export async function bringTogether(root: Nuvra, card: Contact, serverId: string): Promise<void> {
  await root._abSeenContacts.open();
  let met: ServerContact | null = null;
  for (;;) {
    const contact = root._serverBook()?.getContactOnServer(serverId);
    if (!contact || contact === met || !(await takeOver(root, card, contact))) return;
    met = contact;
  }
}

async function takeOver(root: Nuvra, card: Contact, contact: ServerContact): Promise<boolean> {
  const { _abQueue: queue, _abRules: rules, _abSeenContacts: seen, _session: session } = root;
  const { normalizeUri } = rules;
  const meetings: Meeting[] = [];
  const take = (present: Contact): ContactChange => {
    const meeting = meet(root, present, contact);
    meetings.push(meeting);
    const { change } = meeting;
    // The queue knows a contact by its main address.
    if (change.uri && queue.has(normalizeUri(present.uri))) void queue.add(normalizeUri(change.uri));
    if (Object.keys(change).length > 0)
      logAdoption(normalizeUri(present.uri), present, { ...present, ...change }, contact.name);
    return change;
  };
  const isStored = await root.changeContact(card.id, take, 'addressbook-attr-adopt');
  const [meeting] = meetings;
  if (!isStored || !meeting) return false;
  for (const [setting, value] of meeting.switches)
    if (session.lasts) await root.setAccountSetting(`privacy.${setting}`, value);
  seen.note(card.id, contact.id, meeting.theirs);
  await seen.store();
  return session.lasts;
}

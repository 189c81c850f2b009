import type { Contact } from '../contacts/contact';
import { canTake, hasTag, withTag } from '../contacts/contactTags';
import { isSameAddress } from '../contacts/conversationRows';
import { operations } from '../core/operations';
import type { Nuvra } from '../core/Nuvra';
import { rowsOf } from '../foundation/database';
import { shortAddress } from '../foundation/phoneNumbers';
import { generateServerId, isLanAddress } from '../foundation/uriRules';
import type { ServerContact, ServerPolicy, ServerUri } from '../nuvrartc/types';
import { areTwo, attributeText, defaultEntry, finalDisplayName, findMatches } from './contactIdentity';
import { hasStar } from './groupTags';
import { ownServerContact } from './ownContact';
import { attributesOf, flagsHere } from './privacyFlags';
import { flagsThere, flagsTo } from './sharedFacts';

export const contactPayload = operations({
  /** The server's contact that stands for this one: it is linked to it, or fits and no other card here is linked to it. */
  _abFindServerContactByUri(contact: Contact | null): ServerContact | null {
    const book = this._serverBook();
    if (!book || !contact) return null;
    const linked = contact.remote_id ? book.getContact(contact.remote_id) : null;
    if (linked) return linked;
    const [rules, index] = [this._abRules, this._abIndexOfServer()];
    const isFree = ({ id }: ServerContact): boolean =>
      !this.state.allContacts.some((card) => card.remote_id === id && card.id !== contact.id);
    const isFitting = (one: ServerContact): boolean => isFree(one) && !areTwo(rules, index, contact, one);
    return findMatches(rules, index, contact).find(isFitting) ?? null;
  },

  /** A card with what the server's contact may do, and whether it has a star there: the user has chosen that on another device. */
  _abWithRightsOf(card: Contact, { attributes, id }: ServerContact): Contact {
    const isStarred = hasStar(this._serverBook()!.groups, id);
    const tags = isStarred && canTake(card.tags, 'favorite') ? withTag(card.tags, 'favorite') : card.tags;
    return { ...card, ...flagsTo({ ...card, tags }, { flags: flagsThere(attributes, ['known']) }) };
  },

  /** The contact as the server gets it. Addresses that are there already keep their entries. */
  _abServerContactPayload(contact: Contact, id: string): ServerContact {
    const rules = this._abRules;
    const copy = this._serverBook()?.getContact(id) ?? this._abFindServerContactByUri(contact);
    const known = new Map((copy?.uris ?? []).map((entry) => [entry.uri.trim().toLowerCase(), entry.id]));
    const main = rules.localToServerUri(contact.uri);
    const usable = [contact.uri, ...contact.uris].filter((address) => address && !isLanAddress(address));
    const addresses = [...new Set(usable.map(rules.localToServerUri))].filter(Boolean);
    const uris = addresses.map(
      (uri): ServerUri => ({
        id: known.get(uri) || generateServerId(),
        uri,
        type: rules.uriType(uri),
        default: uri === main,
        attributes: {},
      }),
    );
    const chosen = uris.find((entry) => entry.default) ?? uris[0];
    return {
      id,
      name: finalDisplayName(this, contact) || shortAddress(main) || main || 'Unknown',
      default_uri: chosen ? defaultEntry(chosen) : null,
      uris,
      dialog: policyOf(copy?.dialog),
      presence: policyOf(copy?.presence),
      attributes: this._abContactAttributes(contact),
    };
  },

  _abContactAttributes(contact: Contact): Record<string, unknown> {
    const isOwn = isSameAddress(contact.uri, this.state.accountId);
    const described = Object.fromEntries(
      (['organization', 'email'] as const).flatMap((field) => {
        const text = contact[field]?.trim();
        return text ? [[field, text]] : [];
      }),
    );
    return { ...described, ...(isOwn ? privacyOf(this) : flagsOf(contact)) };
  },

  /** Seconds since 1970; null when nothing was ever said. */
  async _abLatestMessageTimestamp(address: string): Promise<number | null> {
    try {
      const [row] = rowsOf(
        await this.ExecuteQuery(
          `select max(unix_timestamp) as latest from messages
            where account = ? and (from_uri = ? or to_uri = ?) and ifnull(system, 0) = 0 and ifnull(deleted, 0) = 0`,
          [this.state.accountId, address, address],
        ),
      );
      return Number(row?.['latest']) || null;
    } catch {
      return null;
    }
  },
});

const policyOf = (known: ServerPolicy | undefined): ServerPolicy =>
  typeof known?.policy === 'string'
    ? { policy: known.policy, subscribe: Boolean(known.subscribe) }
    : { policy: 'default', subscribe: false };

function privacyOf(root: Nuvra): Record<string, unknown> {
  const { accountId, accountSetting } = root.state;
  const privacy = accountSetting['privacy'] ?? {};
  const onServer = ownServerContact(root);
  // While the app itself holds calls back, what the user had chosen is on the server.
  const isDndKept = Boolean(privacy['dndSetupOwned']) && onServer?.attributes['dnd'] === true;
  const { acc, v } = root._abMigratedMark ?? {};
  const version = (acc === accountId && v) || (onServer && attributeText(onServer, 'MigratedVersion'));
  return {
    ...(isDndKept && { dnd: true }),
    ...attributesOf(flagsHere(privacy)),
    ...(version ? { MigratedVersion: version } : {}),
  };
}

/** Clients that know nothing of names and strangers find neither with most people. */
const flagsOf = (contact: Contact): Record<string, boolean> => ({
  bypassdnd: hasTag(contact, 'bypassdnd'),
  muted: hasTag(contact, 'muted'),
  read_receipts: !hasTag(contact, 'noread'),
  caregiver: Boolean(contact.localProperties?.caregiver),
  ...(contact.localProperties?.named && { named: true }),
  ...(contact.localProperties?.isStranger && { stranger: true }),
});

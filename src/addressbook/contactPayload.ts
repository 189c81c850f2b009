import type { Contact } from '../contacts/contact';
import { canTake, hasTag, without, withTag } from '../contacts/contactTags';
import { isSameAddress } from '../contacts/conversationRows';
import { operations } from '../core/operations';
import type { Nuvra } from '../core/Nuvra';
import { userPart } from '../foundation/addressParts';
import { rowsOf } from '../foundation/database';
import { generateServerId, isLanAddress } from '../foundation/uriRules';
import type { ServerContact, ServerPolicy, ServerUri } from '../nuvrartc/types';
import { attributeText, defaultEntry, finalDisplayName, isSamePerson } from './contactIdentity';
import { ownServerContact } from './ownContact';

export const contactPayload = operations({
  /**
   * The server's contact that stands for this one: it is linked to it, or has one of the addresses and no other card here is
   * linked to it.
   */
  _abFindServerContactByUri(contact: Contact | null): ServerContact | null {
    const book = this._serverBook();
    if (!book || !contact) return null;
    const linked = contact.remote_id ? book.getContact(contact.remote_id) : null;
    if (linked) return linked;
    const index = this._abIndexOfServer();
    const addresses = new Set([contact.uri, ...contact.uris].map(this._abRules.normServerUri).filter(Boolean));
    const found = new Set([...addresses].flatMap((address) => index.find(address)));
    const isFree = ({ id }: ServerContact): boolean =>
      !this.state.allContacts.some((card) => card.remote_id === id && card.id !== contact.id);
    const isSame = (one: ServerContact): boolean => isSamePerson(this._abRules, contact, index.addressesOf(one));
    const free = [...found].filter((one) => isFree(one) && isSame(one));
    return free.length > 1 ? book.contacts.find((one) => free.includes(one))! : (free[0] ?? null);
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
      name: finalDisplayName(this, contact) || userPart(main) || main || 'Unknown',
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

/** What differs from a new account's settings. */
function privacyOf(root: Nuvra): Record<string, unknown> {
  const { accountId, accountSetting } = root.state;
  const privacy = accountSetting['privacy'] ?? {};
  const onServer = ownServerContact(root);
  // While the app itself holds calls back, what the user had chosen is on the server.
  const dnd = privacy['dndSetupOwned'] ? onServer?.attributes['dnd'] === true : Boolean(privacy['dnd']);
  const { acc, v } = root._abMigratedMark ?? {};
  const version = (acc === accountId && v) || (onServer && attributeText(onServer, 'MigratedVersion'));
  return {
    ...(dnd && { dnd }),
    ...(privacy['rejectAnonymous'] ? { reject_anonymous: true } : {}),
    ...(privacy['rejectNonContacts'] ? { reject_non_contacts: true } : {}),
    ...(privacy['readReceipts'] === false && { read_receipts: false }),
    ...(version ? { MigratedVersion: version } : {}),
  };
}

const flagsOf = (contact: Contact): Record<string, boolean> => ({
  bypassdnd: hasTag(contact, 'bypassdnd'),
  muted: hasTag(contact, 'muted'),
  read_receipts: !hasTag(contact, 'noread'),
  caregiver: Boolean(contact.localProperties?.caregiver),
});

type Adopted = Pick<Contact, 'organization' | 'email' | 'tags' | 'localProperties'>;

/** The fields as the server's attributes have them. Those of the own contact are settings of the account. */
export function withServerAttributes(contact: Adopted, { attributes }: ServerContact, isOwn: boolean): Adopted {
  const textOr = (value: unknown, present: string): string =>
    typeof value === 'string' && value.trim() ? value : present;
  const described = {
    organization: textOr(attributes['organization'], contact.organization),
    email: textOr(attributes['email'], contact.email),
    tags: contact.tags,
    localProperties: contact.localProperties,
  };
  if (isOwn) return described;
  const flag = (name: string): boolean | null => {
    const value = attributes[name];
    if (value === true || value === 'true') return true;
    return value === false || value === 'false' ? false : null;
  };
  let { tags } = contact;
  const tag = (name: string, on: boolean | null): void => {
    if (on === null || on === hasTag({ tags }, name) || (on && !canTake(tags, name))) return;
    tags = on ? withTag(tags, name) : without(tags, name);
  };
  tag('bypassdnd', flag('bypassdnd'));
  tag('muted', flag('muted'));
  const reads = flag('read_receipts');
  tag('noread', reads === null ? null : !reads);
  const caregiver = flag('caregiver');
  const isOther = caregiver !== null && caregiver !== Boolean(contact.localProperties?.caregiver);
  return {
    ...described,
    tags,
    localProperties: isOther ? { ...contact.localProperties, caregiver } : contact.localProperties,
  };
}

import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { localContactUris } from '../foundation/uriRules';
import type { Contact, LocalProperties } from './contact';
import { type AvatarChange, type ContactForm, completeAddress, filledIn } from './contactForm';
import { isDeletedContact } from './deletionMarks';
import { nameByUser } from './phoneBookPictures';

type VideoCallPreferences = NonNullable<LocalProperties['videoCallPrefs']>;

/** What the user writes into a form, or sets during a call. */
export const userEdits = operations({
  /** Without `edited`, the form adds a contact. */
  async saveContactByUser(form: ContactForm, edited: Contact | null = null): Promise<void> {
    const { accountId, defaultDomain, displayName } = this.state;
    const ownName = edited?.name ?? displayName; // the save changes both
    const whole = completeAddress(form.uri, defaultDomain);
    const isOwn = whole.toLowerCase() === accountId.toLowerCase();
    const known = edited ?? (isOwn ? this.lookupContact(whole) : null);
    const existing = known && (this.contactIndex.get(known.id) ?? known); // the form may hold an older record
    const had = existing ? localContactUris(existing) : []; // a list: the save changes the record
    // A number has one form, or calls from it would be a stranger's. Messages may stand under an older one.
    const complete = (typed: string): string => {
      const one = completeAddress(typed, defaultDomain);
      return had.includes(one) || !this._abRules.isPhoneNumber(one) ? one : this._abStoredUri(one);
    };
    const address = complete(form.uri);
    const draft = existing ?? this.newContact(address);
    const filled = draft && filledIn(draft, form, { address, complete, isOwn, isNew: !existing });
    const settled = filled && this.sanitizeContact(address, filled);
    const taken = isOwn || !settled ? [] : localContactUris(settled).filter((one) => !had.includes(one));
    const contact = settled && this._withCardsOfSameAddresses(settled, taken);
    if (!contact) return this.postSystemNotification(`Invalid contact ${address}`);
    if (!this._abPhotoUsable(contact.photo))
      contact.photo = this._abPhotoForContact(contact.uri, nameByUser(this, contact));
    if (contact.localProperties?.autoanswer && !existing?.localProperties?.autoanswer)
      this._replicateAutoAnswer(contact.uri, true);
    if (existing?.remote_id && form.avatarChange && hasSameDetails(existing, contact))
      return changePicture(this, contact, form.avatarChange);
    if (!existing) await reviveAddress(this, contact.uri);
    const saved = this.saveNuvraContact(contact.uri, contact, existing ? 'editContact' : 'addContact');
    if (taken.length > 0) void this._abConsolidateExistingUris(contact, taken, saved);
    if (!(await saved)) return;
    if (isOwn) return followOwnName(this, form, ownName, contact);
    if (form.avatarChange) await changePicture(this, contact, form.avatarChange);
  },

  /** Who was deleted and is written to by the user is listed again, or the new message would be seen nowhere. */
  async _reviveAddressee(address: string): Promise<void> {
    const known = this.lookupContact(address);
    if (!known || isDeletedContact(known)) await reviveAddress(this, known?.uri ?? address);
  },

  /** Older versions have left several contacts at the user's own address. */
  async _cascadeOwnDisplayName(address: string, keptId: string, name: string): Promise<void> {
    const { accountId } = this.state;
    if (!address || !accountId) return;
    try {
      await this.ExecuteQuery(
        'update contacts set name = ?, timestamp = unixepoch() where account = ? and uri = ? and contact_id <> ?',
        [name, accountId, address, keptId],
      );
      const isOther = ({ id, uri }: Contact): boolean => uri === address && id !== keptId;
      this.setState(({ allContacts }) =>
        allContacts.some(isOther)
          ? { allContacts: allContacts.map((contact) => (isOther(contact) ? { ...contact, name } : contact)) }
          : null,
      );
    } catch (error) {
      timestampedLog('[contacts] own name not followed:', (error as Error).message);
    }
  },

  async saveVideoCallPrefs(address: string, preferences: VideoCallPreferences): Promise<void> {
    const contact = address && preferences ? this.lookupContact(address, true) : null;
    if (!contact) return timestampedLog('[contacts] nobody to keep video preferences for:', address);
    const videoCallPrefs = { ...contact.localProperties?.videoCallPrefs, ...preferences };
    const { callContact } = this.state;
    // The running call may hold an older record of the same contact.
    for (const record of callContact?.uri === contact.uri ? [contact, callContact] : [contact])
      record.localProperties = { ...record.localProperties, videoCallPrefs };
    await this.saveNuvraContact(contact.uri, contact, 'videoCallPrefs');
  },
});

async function changePicture(root: Nuvra, contact: Contact, change: AvatarChange): Promise<void> {
  try {
    await root._applyAvatarChange(contact, change);
  } catch (error) {
    timestampedLog('[avatar] cannot apply the picture change:', (error as Error).message);
  }
}

async function followOwnName(
  root: Nuvra,
  { displayName }: ContactForm,
  before: string,
  { id, uri }: Contact,
): Promise<void> {
  if (displayName === undefined) return;
  root.setState({ displayName });
  if (displayName !== before) await root._cascadeOwnDisplayName(uri, id, displayName);
}

/** Then only the picture is new: a contact that was written again with it would undo what other devices have changed. */
function hasSameDetails(one: Contact, other: Contact): boolean {
  const detailsOf = ({ email, localProperties, name, organization, tags, uri, uris }: Contact): string =>
    JSON.stringify([
      [uri, name, organization, email].map((text) => text || ''),
      localContactUris({ uri, uris }).toSorted(),
      [...new Set(tags.map((tag) => tag.trim().toLowerCase()))].toSorted(),
      Object.entries(localProperties ?? {})
        .filter(([, value]) => Boolean(value))
        .toSorted(([first], [second]) => first.localeCompare(second)),
    ]);
  return detailsOf(one) === detailsOf(other);
}

/** Whoever is added after being deleted comes back with the history; else the new contact would stay hidden. */
async function reviveAddress(root: Nuvra, address: string): Promise<void> {
  const known = root.lookupContact(address);
  const contact = known?.uri === address ? known : await root._tombstoneAt(address);
  if (contact && (contact.deleted || isDeletedContact(contact))) await root._reviveContact(contact, 'active');
  // Somebody who is deleted has the address too, and its messages were hidden with theirs.
  else if (known && isDeletedContact(known)) await root._setMessagesDeletedForUri(address, 0);
}

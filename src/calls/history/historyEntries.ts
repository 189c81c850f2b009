import type { Contact } from '../../contacts/contact';
import { withTag } from '../../contacts/contactTags';
import { operations } from '../../core/operations';
import { isAnonymous, isPhoneNumber } from '../../foundation/addresses';
import { domainOf, userPart } from '../../foundation/addressParts';
import { callDuration } from '../callTexts';
import { kinds } from './callNotes';

const KEPT_MEDIA = 5;

/** The last call of each contact: lists sort and filter by it. */
export const historyEntries = operations({
  async addHistoryEntry(
    address: string,
    callUUID: string,
    direction: 'incoming' | 'outgoing' | 'received' = 'outgoing',
    participants: readonly string[] = [],
  ): Promise<void> {
    const uri = this._historyAddress(address);
    const entry = ({ tags }: Contact): Partial<Contact> => ({
      conference: participants.length > 1,
      timestamp: new Date(),
      lastCallId: callUUID,
      direction: direction === 'received' ? 'incoming' : direction,
      tags: withTag(tags, 'calls'),
    });
    const known = this.lookupContacts(uri);
    const changes = known.map(({ id }) => this.changeContact(id, entry, 'addHistoryEntry'));
    await Promise.all(changes);
    if (known.length === 0) await this._addCaller(uri, entry);
  },

  /** Whoever looks for the caller meanwhile finds this contact. */
  async _addCaller(address: string, entry: (contact: Contact) => Partial<Contact>): Promise<void> {
    const contact = this.newContact(address);
    if (!contact) return;
    if (isPhoneNumber(contact.uri) && domainOf(address) !== this.state.defaultConferenceDomain) {
      const { callContact } = this.state;
      const called = callContact?.uri === contact.uri ? callContact : null;
      contact.tags = withTag(contact.tags, 'tel');
      contact.name = this._abNameForContact(userPart(address)) || called?.name || contact.name;
      contact.photo ||= this._abPhotoForContact(userPart(address), '') || called?.photo || null;
    }
    Object.assign(contact, entry(contact));
    this.contactIndex.expect(contact);
    await this.saveNuvraContact(contact.uri, contact, 'addHistoryEntry');
  },

  async updateHistoryEntry(
    address: string,
    callUUID: string,
    seconds: number,
    media: 'audio' | 'video' | null = null,
    direction: 'incoming' | 'outgoing' | null = null,
  ): Promise<void> {
    const now = new Date();
    const lastCallTimestamp = new Date(Math.floor(now.getTime() / 1000) * 1000);
    const preview = direction && `${kinds[direction]}${seconds > 0 ? ` (${callDuration(seconds)})` : ''}`;
    const ended = ({ lastCallMedia, lastMessage, tags }: Contact): Partial<Contact> => ({
      lastCallTimestamp,
      timestamp: now,
      lastCallDuration: seconds,
      lastMessage: preview ?? lastMessage ?? null,
      lastCallMedia: media ? [...lastCallMedia, media].slice(-KEPT_MEDIA) : lastCallMedia,
      tags: withTag(tags, 'calls'),
    });
    for (const { id, lastCallId } of this.lookupContacts(this._historyAddress(address))) {
      if (lastCallId !== callUUID)
        await this.changeContact(id, () => ({ lastCallTimestamp }), 'updateHistoryEntry:fanout');
      else if (await this.changeContact(id, ended, 'updateHistoryEntry')) {
        const contact = this.contactIndex.get(id);
        if (contact && media) this.updateContactInState({ ...contact, lastCallMediaType: media });
      }
    }
  },

  async updateContactOnConferenceInvite(invited: string): Promise<void> {
    const address = typeof invited === 'string' ? invited.trim().toLowerCase() : '';
    if (!address) return;
    const uri = this._historyAddress(address);
    if (isAnonymous(uri) && this.state.accountSetting['privacy']?.['rejectAnonymous']) return;
    const bumped = ({ tags }: Contact): Partial<Contact> => ({
      timestamp: new Date(),
      lastMessage: 'Conference call',
      tags: withTag(tags, 'calls'),
    });
    const known = this.lookupContacts(uri);
    for (const { id } of known) await this.changeContact(id, bumped, 'conference invite');
    if (known.length > 0) return;
    const contact = this.newContact(uri);
    if (contact) await this.saveNuvraContact(contact.uri, Object.assign(contact, bumped(contact)), 'conference invite');
  },

  /** A bare word is a room. */
  _historyAddress(address: string): string {
    const isWhole = address.includes('@') || isPhoneNumber(address);
    return this._callPeer(isWhole ? address : `${address}@${this.state.defaultConferenceDomain}`);
  },
});

import type { Contact } from '../../contacts/contact';
import { withTag } from '../../contacts/contactTags';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { isAnonymous, isPhoneNumber } from '../../foundation/addresses';
import { domainOf, userPart } from '../../foundation/addressParts';
import { isSameCaller } from '../callingBack';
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
    const uri = historyAddress(this, address);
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
    if (known.length === 0) await addCaller(this, uri, entry);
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
    for (const { id, lastCallId } of this.lookupContacts(historyAddress(this, address))) {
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
    const uri = historyAddress(this, address);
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
});

/** Whoever looks for the caller meanwhile finds this contact. */
async function addCaller(root: Nuvra, address: string, entry: (contact: Contact) => Partial<Contact>): Promise<void> {
  // In the one form of a number: the end of the call names it so, and would add another one.
  const contact = root.newContact(root._abStoredUri(address));
  if (!contact) return;
  if (isPhoneNumber(contact.uri) && domainOf(address) !== root.state.defaultConferenceDomain) {
    const { callContact } = root.state;
    const called = callContact && isSameCaller(root, callContact.uri, contact.uri) ? callContact : null;
    const name = called && !root._abNameIsEcho(called.name, called.uri) ? called.name : null;
    contact.tags = withTag(contact.tags, 'tel');
    const listed = root._abNameForContact(userPart(contact.uri)) || root._abNameForContact(userPart(address));
    contact.name = listed || name || contact.name;
    contact.photo ||= root._abPhotoForContact(userPart(address), '') || called?.photo || null;
  }
  Object.assign(contact, entry(contact));
  root.contactIndex.expect(contact);
  await root.saveNuvraContact(contact.uri, contact, 'addHistoryEntry');
}

/** A bare word is a room. */
function historyAddress(root: Nuvra, address: string): string {
  const isWhole = address.includes('@') || isPhoneNumber(address);
  return root._callPeer(isWhole ? address : `${address}@${root.state.defaultConferenceDomain}`);
}

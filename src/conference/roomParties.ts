import { operations } from '../core/operations';
import { withTag, without } from '../contacts/contactTags';
import { userPart } from '../foundation/addressParts';
import { inviteesOfRoom, isRoomGuest } from './invitableContacts';

/** Whom a room has seen, or the user wants there, is invited again the next time. */
export const roomParties = operations({
  /** Without a name or a choice of silence, the room keeps what it has. */
  async saveConference(
    room: string,
    invitees: string[],
    name: string | null = null,
    muted: boolean | null = null,
  ): Promise<void> {
    const contact = this.lookupContact(room, true);
    if (!contact) return;
    const participants = invitees
      .map((address) => (address.includes('@') ? address : `${address}@${this.state.defaultDomain}`))
      .filter((address) => !this._shouldDropInvitee(address, room));
    contact.timestamp = new Date();
    contact.participants = participants;
    if (name) contact.name = name;
    if (muted !== null) contact.tags = muted ? withTag(contact.tags, 'muted') : without(contact.tags, 'muted');
    this.setState(({ myInvitedParties }) => ({
      myInvitedParties: { ...myInvitedParties, [userPart(room)]: [...participants] },
    }));
    await this.saveNuvraContact(contact.uri, contact, 'saveConference');
  },

  appendInvitedParties(room: string, participants: string[]): void {
    const known = inviteesOfRoom(this.state.myInvitedParties, room);
    const whole = participants
      .filter(Boolean)
      .map((address) => (address.includes('@') ? address : `${address}@${this.state.defaultDomain}`));
    void this.saveConference(room, [...new Set([...known, ...whole])]);
  },

  _shouldDropInvitee(address: string, room: string): boolean {
    return !isRoomGuest(address.trim().toLowerCase(), room, this.state.accountId);
  },

  /** Who was in the room, for as long as its conference lasts. */
  saveParticipant(callUUID: string, _room: string, participant: string): void {
    const seen = this._historyConferenceParticipants.get(callUUID) ?? [];
    if (!seen.includes(participant)) this._historyConferenceParticipants.set(callUUID, [...seen, participant]);
  },
});

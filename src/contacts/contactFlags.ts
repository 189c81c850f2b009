import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { METADATA } from '../foundation/contentTypes';
import { phone } from '../platform/phone';
import type { Contact } from './contact';
import { hasTag, without, withoutStar, withTag } from './contactTags';
import type { SaveReason } from './saveReasons';

type LocalFlag = 'autoanswer' | 'caregiver';

/** What the user turns on or off for a contact with one tap. */
export const contactFlags = operations({
  toggleFavorite(contact: Contact): void {
    const before = contact.tags;
    const favorite = !hasTag(contact, 'favorite');
    contact.tags = favorite ? withTag(before, 'favorite') : without(before, 'favorite');
    Object.assign(contact, withoutStar(before, contact)); // the last star may not be stored yet
    contact.timestamp = new Date();
    void this.saveNuvraContact(contact.uri, contact, 'toggleFavorite');
    this.updateFavorite(contact.uri, favorite);
  },

  /** An open chat closes. */
  toggleBlocked(contact: Contact): void {
    const blocked = !hasTag(contact, 'blocked');
    contact.tags = blocked ? withTag(contact.tags, 'blocked') : without(contact.tags, 'blocked');
    contact.timestamp = new Date();
    void this.saveNuvraContact(contact.uri, contact, 'toggleBlocked');
    this.updateBlocked(contact.uri, blocked);
    this.setState({ selectedContact: null });
  },

  /** The device on which it was turned on last keeps it: the others hear of it and turn theirs off. */
  toggleAutoAnswer(contact: Contact, replicate = true): void {
    toggleLocalFlag(this, contact, 'autoanswer', 'toggleAutoAnswer', replicate);
  },

  toggleCaregiver(contact: Contact, replicate = true): void {
    toggleLocalFlag(this, contact, 'caregiver', 'toggleCaregiver', replicate);
  },

  /** Tells the user's other devices. */
  _replicateAutoAnswer(address: string, value: boolean, action: LocalFlag = 'autoanswer'): void {
    const id = phone.crypto.uuid();
    const createdAt = new Date();
    const metadata = { action, value, timestamp: createdAt.toISOString(), uri: address, device: this.deviceId };
    const contentType = METADATA;
    const text = JSON.stringify(metadata);
    void this.sendMessage(
      this.state.accountId,
      { _id: id, key: id, createdAt, metadata, text, contentType, direction: 'outgoing', user: {} },
      contentType,
    );
  },
});

function toggleLocalFlag(root: Nuvra, contact: Contact, flag: LocalFlag, origin: SaveReason, replicate: boolean): void {
  const on = !contact.localProperties?.[flag];
  contact.localProperties = { ...contact.localProperties, [flag]: on };
  contact.tags = on ? withTag(contact.tags, flag) : without(contact.tags, flag);
  void root.saveNuvraContact(contact.uri, contact, origin).then((isStored) => {
    if (isStored && on && replicate) root._replicateAutoAnswer(contact.uri, true, flag);
  });
}

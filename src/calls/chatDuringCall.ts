import type { Contact } from '../contacts/contact';
import { withTag } from '../contacts/contactTags';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { phone } from '../platform/phone';

/** The ways between a call and the chat with the other side. */
export const chatDuringCall = operations({
  /** The call goes on behind the chat. */
  goBackToHomeFromCall(): void {
    const { callContact, targetUri } = this.state;
    const { displayName = '', uri = targetUri } = this.activeCall?.remoteIdentity ?? {};
    this.changeRoute('/ready', 'back to home');
    const contact = callContact ?? (uri ? contactOfCall(this, uri, displayName) : null);
    if (!contact) return;
    this.setState({ selectedContact: contact, callContact: contact });
    this._tellOpenChat();
    if (phone.device.os === 'android') {
      this._nativeResetUnread(contact.uri);
      void this.confirmRead(contact.uri, 'call_return_chat');
    }
    if (contact.uri !== this.state.accountId && !contact.publicKey) this.lookupPublicKey(contact);
  },

  finishInviteToConference(): void {
    this.setState({ inviteContacts: false });
    this.exitContactSelectMode();
    this.goBackToCall();
  },
});

function contactOfCall(root: Nuvra, address: string, name: string): Contact | null {
  const uri = root._callPeer(address);
  const known = root.lookupContact(uri);
  if (known) {
    const mark = ({ tags }: Contact): Partial<Contact> | null =>
      tags.includes('calls') ? null : { tags: withTag(tags, 'calls') };
    void root.changeContact(known.id, mark, 'callreturn');
    return known;
  }
  const contact = root.newContact(uri, name || null, { src: 'callreturn' });
  if (!contact) return null;
  contact.tags = withTag(contact.tags, 'calls');
  void root.saveNuvraContact(uri, contact, 'callreturn');
  return contact;
}

import type { Contact } from '../contacts/contact';
import { operations } from '../core/operations';
import { normalizeAnonymousUri } from '../foundation/addresses';
import { canonicalPeerUri } from '../messaging/peerAddresses';
import { callerForms, refusalOf, ringingName } from './callerRules';

/** Who calls, as far as nothing opens for them. */
export const callers = operations({
  /** Everybody who may be meant. */
  _callersAt(address: string): Contact[] {
    return callerForms(address, this.state.defaultConferenceDomain).flatMap((form) => this.lookupContacts(form));
  },

  /** Under whose name they ring. */
  _callerAt(address: string): Contact | null {
    const forms = callerForms(address, this.state.defaultConferenceDomain);
    const known = forms.flatMap((form) => this.lookupContact(form) ?? []);
    return known.find(({ name }) => !this._abNameIsEcho(name, address)) ?? known[0] ?? null;
  },

  /** What the card of a call says, by the same rule as on a phone whose app is closed. */
  _ringingName(address: string, ownName: string): string {
    const uris = callerForms(address, this.state.defaultConferenceDomain);
    const forms = this.getAllContactUris({ uri: address, uris });
    const cards = this.state.contacts.filter(({ uri }) => forms.includes(uri));
    return ringingName(address, [...this._callersAt(address), ...cards], ownName);
  },

  /** In whose chat and history the call stands. */
  _callPeer(address: string): string {
    const forms = callerForms(address, this.state.defaultConferenceDomain);
    return canonicalPeerUri(normalizeAnonymousUri(forms.find((form) => this.lookupContact(form)) ?? forms.at(-1)!));
  },

  /** Why the user does not want to hear from them; null for everybody else. */
  _refusalOf(address: string): ReturnType<typeof refusalOf> {
    const { accountSetting, blockedUris } = this.state;
    return refusalOf({ address, contacts: this._callersAt(address), blockedUris }, accountSetting);
  },
});

import { roomForm } from '../contacts/addressForms';
import { isSameAddress } from '../contacts/conversationRows';
import { operations } from '../core/operations';
import { userPart } from '../foundation/addressParts';
import { isPhoneNumber } from '../foundation/addresses';
import { isText } from '../foundation/contentTypes';
import { containsUrl } from '../foundation/html';
import { timestampedLog } from '../foundation/log';

const quoted = /^(['"])(.*)\1$/s;

/** The one form in which rows name a peer: a telephone number goes without the account's own domain. */
export function canonicalPeerUri<Value>(address: Value): Value | string {
  if (typeof address !== 'string' || !address) return address;
  const text = address.trim();
  const plain = text.length > 1 ? text.replace(quoted, '$2').trim() : text;
  const digits = /^(?:\+|00)(\d{6,})$/.exec(userPart(plain).replace(/[\s()-]/g, ''))?.[1];
  return digits && isPhoneNumber(plain) ? `+${digits}` : plain;
}

export const isSamePeer = (one: string, other: string): boolean =>
  isSameAddress(canonicalPeerUri(one), canonicalPeerUri(other));

export const peerAddresses = operations({
  _canonicalPeerUri(address: string): string {
    return canonicalPeerUri(address);
  },

  /** A number may come as it is dialled at home, where no contact has it: then it belongs to the chat of its one form. */
  _chatAddress(address: string): string {
    const plain = canonicalPeerUri(address);
    if (this._isOwnAddress(plain)) return plain; // an account may be a number, too
    const stored = this._abRules.isPhoneNumber(plain) ? this._abStoredUri(plain) : plain;
    const isListed = (one: string): boolean =>
      this.getAllContactUris({ uri: one, uris: [] }).some((form) => this.contactIndex.get(form));
    return stored !== plain && !isListed(plain) && isListed(stored) ? stored : plain;
  },

  /**
   * The same for all forms of an address: the server's has a domain, and conversations of older versions have moved to the
   * form that is stored today.
   */
  _peerKey(address: string): string {
    return canonicalPeerUri(this._abStoredUri(roomForm(this._wireUri(address)))).toLowerCase();
  },

  /** Changes the values of an INSERT at the places of `from_uri` and `to_uri`. */
  _normalizeInsertUris<Values extends unknown[]>(values: Values, from: number, to: number): Values {
    if (!Array.isArray(values)) return values;
    for (const [column, place] of Object.entries({ from_uri: from, to_uri: to })) {
      const given: unknown = values[place];
      const canonical = canonicalPeerUri(given);
      if (canonical === given) continue;
      values[place] = canonical;
      timestampedLog(`[msg-uri] ${column}: ${String(given)} -> ${String(canonical)}`);
    }
    return values;
  },

  /** For the column `has_link`. */
  _hasLinkInText(contentType: string, text: string | null | undefined): 0 | 1 {
    return isText(contentType) && containsUrl(text) ? 1 : 0;
  },
});

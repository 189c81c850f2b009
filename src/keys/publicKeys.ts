import type { Contact } from '../contacts/contact';
import { isSameAddress } from '../contacts/conversationRows';
import type { SaveReason } from '../contacts/saveReasons';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import {
  ANONYMOUS_URI,
  isAnonymous,
  isConferenceUri,
  isPhoneNumber,
  normalizeAnonymousUri,
} from '../foundation/addresses';
import { timestampedLog } from '../foundation/log';
import { NOT_YET, type NotYet } from '../foundation/notYet';
import { isSamePeer } from '../messaging/peerAddresses';
import { phone } from '../platform/phone';
import { findBlocks, sameKey } from './armour';

/** A peer without a key may get one any time. */
const LOOK_UP_AGAIN_AFTER_MS = 30_000;
const KEY_WITHIN_MS = 10_000;

interface Arrival {
  /** Nobody asked for the key. */
  unsolicited?: boolean;
  /** It was asked for only because the chat was opened. */
  speculative?: boolean;
}

/** The public keys of the people that the account writes to. */
export const publicKeys = operations({
  /** The answer arrives as an event of the connection. */
  lookupPublicKey({ uri }: Contact, { speculative = false }: { speculative?: boolean } = {}): void {
    const { connection } = this.state;
    if (!connection || isAnonymous(uri)) return;
    void this._introduceKeyTo(uri);
    if (!speculative) this._speculativeLookups.delete(uri);
    if (this.lastLookupKey === uri) return;
    if (speculative) this._speculativeLookups.add(uri);
    connection.lookupPublicKey(uri);
    if (connection.state === 'ready') this.lastLookupKey = uri;
  },

  async publicKeyReceived({ uri, publicKey }: { uri: string; publicKey: string | null }): Promise<void> {
    if (this.signOut) return; // whoever has asked has left
    await noteAnswer(this, uri, publicKey);
    // Asked for more than once before there was a connection, the same key arrives as often.
    const speculative = this._speculativeLookups.has(uri);
    const isOwn = isSameAddress(uri, this.state.accountId);
    if (publicKey !== null) await this.savePublicKey(uri, publicKey, { speculative });
    else if (isOwn) await this.sendPublicKey();
    else this._session.after(LOOK_UP_AGAIN_AFTER_MS, () => this._forgetLookup(uri));
  },

  /** Waits for the server's answer, which may take longer than anybody can wait. */
  async _publicKeyOf(address: string): Promise<string | null | NotYet> {
    let key: string | null | NotYet = NOT_YET;
    const isKnown = async (): Promise<boolean> => (key = await this._knownKeyOf(address)) !== NOT_YET;
    await this._waitUntil(async () => (await isKnown()) || this.state.connection?.state !== 'ready', KEY_WITHIN_MS);
    return key;
  },

  /** At once. Also of a peer who is only shown so far, and while contacts take too long to load. */
  async _knownKeyOf(address: string): Promise<string | null | NotYet> {
    if (this._isOwnAddress(address)) return this._ownPublicKey() || null;
    const contact = this.lookupContact(address);
    const isMain = contact !== null && isSamePeer(contact.uri, address);
    if (isMain && contact.publicKey) return contact.publicKey;
    // A contact keeps the key of its main address alone, and has none yet when that was another one before.
    if (contact && (!isMain || this._addressesWithNewKey.has(contact.uri))) return this._askForKey(address);
    const { accountId, contactsLoaded, selectedContact } = this.state;
    if (selectedContact?.publicKey && isSamePeer(selectedContact.uri, address)) return selectedContact.publicKey;
    if (contactsLoaded) return this._askForKey(address);
    const { rows } = await this.ExecuteQuery(
      `select public_key from contacts where account = ? and public_key <> '' and uri = ? collate nocase`,
      [accountId, address],
    );
    return rows.length > 0 ? String(rows.item(0)['public_key']) : this._askForKey(address);
  },

  /** What the server has said lately: it isn't asked before each text. */
  _askForKey(address: string): string | null | NotYet {
    if (isAnonymous(address) || isConferenceUri(address, this.state.defaultConferenceDomain)) return null;
    const asked = this._wireUri(address).toLowerCase();
    const answer = this._keyAnswers.get(asked);
    if (answer && Date.now() - answer.at < LOOK_UP_AGAIN_AFTER_MS) return answer.key ?? answer.unusable;
    this.state.connection?.lookupPublicKey(asked);
    return NOT_YET;
  },

  /** Another address is the main one now: before a text leaves, the server is asked whose key it is to be sealed for. */
  _forgetKeyOfFormerAddress(contact: Contact, known = ''): void {
    contact.publicKey = known || this._keyAnswers.get(contact.uri.toLowerCase())?.key || '';
    if (!contact.publicKey) this._addressesWithNewKey.add(contact.uri);
  },

  _forgetLookup(address: string): void {
    if (this.lastLookupKey === address) this.lastLookupKey = null;
  },

  async savePublicKey(address: string, key: string, arrival: Arrival = {}): Promise<void> {
    if (await takePublicKey(this, address, key, 'savePublicKey', arrival)) void this._introduceKeyTo(address);
  },

  /** From the journal, maybe long outdated: what the server answers is newer, so here it only fills a gap. */
  async savePublicKeySync(address: string, key: string): Promise<void> {
    const { accountId } = this.state;
    const session = this._session;
    if (isSameAddress(address, accountId)) return;
    if (!(await this.waitForContactsLoaded()) || !session.lasts) return;
    const contact = this.lookupContact(address);
    if (!contact?.publicKey || this._isAtOtherServer(address)) {
      await takePublicKey(this, address, key, 'savePublicKeySync', { unsolicited: true });
    } else if (!sameKey(contact.publicKey, key)) {
      this.lastLookupKey = null;
      this.lookupPublicKey(contact);
    }
  },

  /** The next lookup asks the server again. */
  async deletePublicKey(typed: string): Promise<void> {
    const plain = typed.trim().toLowerCase();
    const address = plain.includes('@') || isPhoneNumber(plain) ? plain : `${plain}@${this.state.defaultDomain}`;
    this.sentPublicKeyUris.delete(address);
    this._keyAnswers.delete(address);
    this._forgetLookup(address);
    await changeKey(this, this.lookupContacts(address), null, 'deletePublicKey');
  },
});

async function giveKey(root: Nuvra, contacts: Contact[], key: string, origin: SaveReason): Promise<void> {
  const others = contacts.filter(({ publicKey }) => !sameKey(publicKey ?? '', key));
  await changeKey(root, others, key, origin);
}

/** What has waited for it leaves now. */
async function noteAnswer(root: Nuvra, address: string, given: string | null): Promise<void> {
  const asked = address.toLowerCase();
  const key = given && (await readPublicKey(given));
  const unusable = !key && given?.includes('-----BEGIN PGP') ? given : null;
  // Nobody loses a key that they had: one false answer opens nothing.
  root._keyAnswers.set(asked, { key: key || root._keyAnswers.get(asked)?.key || null, unusable, at: Date.now() });
  void root._sendWaitingTexts();
  void root._sendPendingLocations();
}

/** All at once: after the first, another account may be signed in. */
async function changeKey(
  root: Nuvra,
  contacts: Contact[],
  publicKey: string | null,
  origin: SaveReason,
): Promise<void> {
  await Promise.all(
    contacts.map((contact) => {
      contact.publicKey = publicKey;
      return root.saveNuvraContact(contact.uri, contact, origin);
    }),
  );
}

/** One key and nothing else: an unusable one would make every later message to its owner fail. */
async function readPublicKey(text: string): Promise<string | null> {
  const [key] = findBlocks(text).public;
  if (key !== text.trim()) return null;
  const about = await phone.pgp.describeKey(key).catch(() => null);
  return about && !about.isPrivate ? key : null;
}

/** Answers whether it is in use now. */
async function takePublicKey(
  root: Nuvra,
  from: string,
  text: string,
  origin: SaveReason,
  arrival: Arrival,
): Promise<boolean> {
  const { accountId } = root.state;
  const session = root._session;
  const address = from.trim().toLowerCase();
  const key = await readPublicKey(text);
  if (!key) timestampedLog('[keys] not a usable public key, from', address);
  // One contact stands for all guests: the key of one is none for the others.
  if (!key || normalizeAnonymousUri(address) === ANONYMOUS_URI || !session.lasts) return false;
  if (isSameAddress(address, accountId)) {
    takeOwnPublicKey(root, key);
    return false;
  }
  // Earlier, nobody is found, and a new contact would take the stored one's place.
  if (!(await root.waitForContactsLoaded()) || !session.lasts) return false;
  const known = root.lookupContacts(address);
  if (known.length === 0) return takeStrangersKey(root, address, key, origin, arrival);
  // Each address may have another one, and a contact keeps that of the main one.
  const owners = known.filter(({ uri }) => isSamePeer(uri, address));
  await giveKey(root, owners, key, origin);
  return owners.length > 0;
}

/** The phone's own pair stays whatever arrives; a key that differs is a matter for the user. */
function takeOwnPublicKey(root: Nuvra, key: string): void {
  if (root.state.account) root._publishedKeyFound(root.state.account, key);
  void root._giveOwnContactKey('savePublicKey');
}

/** False when it is dropped. */
async function takeStrangersKey(
  root: Nuvra,
  address: string,
  key: string,
  origin: SaveReason,
  arrival: Arrival,
): Promise<boolean> {
  if (arrival.unsolicited && root.state.accountSetting['privacy']?.['rejectNonContacts']) return false;
  if (arrival.speculative) {
    root._forgetLookup(address);
    root.setState(({ selectedContact }) =>
      selectedContact && isSameAddress(selectedContact.uri, address)
        ? { selectedContact: { ...selectedContact, publicKey: key } }
        : null,
    );
    return true;
  }
  const contact = root.newContact(address, null, { src: origin });
  if (contact) await giveKey(root, [contact], key, origin);
  return contact !== null;
}

import type { Contact } from '../contacts/contact';
import type { AvatarChange } from '../contacts/contactForm';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isDialogOpen } from '../core/ui/openDialogs';
import { timestampedLog } from '../foundation/log';
import type { AddressBook, PictureChange, ServerPicture } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { encodeAvatarBase64 } from './avatars/avatarCodec';
import { AVATAR_CONTENT_TYPE } from './avatars/pictureNames';
import type { AvatarChoice, AvatarConflictItem, AvatarContact } from './avatars/types';
import { type AvatarIdentity, avatarStore, setContactResolver } from './avatarStore';

const PENDING_RETRY_INTERVAL = 300_000;

/** Connects the store of pictures to the signed-in account, its address book, and the user. */
export const avatarWiring = operations({
  _initAvatarStore(): void {
    const { app } = this;
    avatarStore.deviceId = this.deviceId || null;
    avatarStore.deviceName = this._keyStoreDeviceName();
    avatarStore.logTo(timestampedLog);
    setContactResolver((who) => liveContact(app.nuvra, who));
    avatarStore.configure({
      sendAvatar: (serverId, picture) => send(app.nuvra, serverId, picture),
      refetch: () => refetch(app.nuvra),
      contacts: () => app.nuvra.state.allContacts.filter(({ id }) => id).map(asAvatarContact),
      notifyUser: (title, body) => app.nuvra.postSystemNotification(title, { body }),
      canAsk: () => canAsk(app.nuvra),
      readPhoto,
      encodePhoto: (photo) => encodeAvatarBase64(photo),
      phonebookReady: () => app.nuvra._avatarPhonebookRead,
      askConflicts: (items) => ask(app.nuvra, items),
    });
    app.owned.every(PENDING_RETRY_INTERVAL, () => void avatarStore.retryPending());
  },

  /** After each change of the state: most of them change nothing here. */
  _avatarBindAccount(): void {
    const { accountId, addressBookServer } = this.state;
    const key = `${accountId}|${addressBookServer}`;
    if (!accountId || key === this._avatarBoundKey) return;
    this._avatarBoundKey = key;
    this._session.add(() => avatarStore.reset());
    avatarStore.setAccount(accountId, addressBookServer).catch((error: Error) => {
      timestampedLog('[avatar] cannot load the avatar cache:', error.message);
    });
  },

  _avatarAttach(book: AddressBook): void {
    book.setAvatarCache(() => avatarStore.cachedEtags());
    book.removeAllListeners('avatars');
    book.on('avatars', this._avatarOnAvatars);
  },

  _avatarOnAvatars(pictures: readonly ServerPicture[]): void {
    this._avatarBindAccount();
    void avatarStore.applyAvatars(pictures);
  },

  _avatarRegistered(): void {
    void avatarStore.onRegistered();
  },

  /** The server's address book has been applied whole, and nothing more is to come. */
  _avatarOnAddressbookSettled(): void {
    this._avatarBindAccount();
    avatarStore.onSettled(this._serverBook()?.contacts ?? null).catch((error: Error) => {
      timestampedLog('[avatar] settle handler failed:', error.message);
    });
  },

  /** Forgets the pictures of a deleted contact, by its server id and its own. */
  _avatarExpunge(serverId: string, contactId: string): void {
    void avatarStore.expunge(serverId, contactId);
  },

  /** There may be new pictures in the phone book, and all contacts that are known have theirs. */
  _avatarPhonebookChanged(): void {
    if (this._abPhonebookRead && this._abHealedAccounts.has(this.state.accountId)) this._avatarPhonebookRead = true;
    void avatarStore.phonebookChanged();
  },

  async _applyAvatarChange(contact: Contact, change: AvatarChange): Promise<void> {
    const pictured = asAvatarContact(contact);
    if (!contact.id) return;
    if (change.action === 'clear') await avatarStore.clearPicture(pictured);
    else if (change.jpegBase64) await avatarStore.setPicture(pictured, change.jpegBase64);
  },

  /** To who has become one with somebody, by their server ids: the server keeps a picture with its contact. */
  async _avatarHandOn(from: string, to: string): Promise<void> {
    await avatarStore.cachedEtags(); // which waits until the pictures are known
    const photo = avatarStore.photoFor({ remote_id: from });
    const data = photo && (await readPhoto(photo));
    const { deviceId } = avatarStore;
    if (data) await send(this, to, { data, contentType: AVATAR_CONTENT_TYPE, deviceId });
  },

  _avatarConflictConfirmed(choice: AvatarChoice): void {
    const { avatarConflict } = this.state;
    this.setState({ avatarConflict: null });
    avatarConflict?.resolve(choice);
  },

  /** Of an account that leaves the phone; null for all. */
  async _avatarForget(account: string | null): Promise<void> {
    await avatarStore.forget(account);
  },
});

const asAvatarContact = ({ id, name, photo, remote_id, uri }: Contact): AvatarContact => ({
  id,
  remote_id: remote_id ?? '',
  name,
  uri,
  photo: photo ?? '',
});

function liveContact(root: Nuvra, { id, uri }: AvatarIdentity): AvatarIdentity | null {
  const { contactIndex } = root;
  return (id && contactIndex.get(id)) || (uri && (contactIndex.get(uri) ?? root.lookupContact(uri))) || null;
}

async function send(root: Nuvra, serverId: string, picture: PictureChange): Promise<boolean> {
  const book = root._serverBook();
  const held = root.state.addressBookServer ? book?.getContact(serverId) : null;
  if (!book || !held) return false;
  const what = 'remove' in picture ? 'remove picture' : 'picture';
  const before = root._abCtx;
  root._abCtx = `${before}[avatar] `;
  const label = `updateContact ${serverId} (${what})`;
  const sending = root._abExecWhy('avatar', label, (done) => book.updateContact({ ...held, avatar: picture }, done));
  root._abCtx = before; // what others write meanwhile isn't ours
  return sending;
}

function refetch(root: Nuvra): void {
  if (!root.state.addressBookServer) return;
  root._abFetchWanted.truncated = true;
  root._abArmFetch(root._abFetchScheduler.schedule());
}

/** Not during a call, nor over something that the user is doing. */
function canAsk({ state }: Nuvra): boolean {
  const { appState, avatarConflict, currentCall, incomingCall } = state;
  if (avatarConflict || currentCall || incomingCall || (appState && appState !== 'active')) return false;
  return !isDialogOpen();
}

async function readPhoto(photo: string): Promise<string | null> {
  const plain = photo.trim();
  if (/^data:/i.test(plain)) {
    const [head = '', ...data] = plain.split(',');
    return head.includes(';base64') ? data.join(',') : null;
  }
  if (/^https?:/i.test(plain)) return null;
  return phone.files.readBase64(decodeURIComponent(plain.replace(/^file:\/\//, ''))).catch(() => null);
}

/** Open until the user decides. Whoever signs out has decided nothing. */
function ask(root: Nuvra, items: readonly AvatarConflictItem[]): Promise<AvatarChoice> {
  timestampedLog('[avatar] Asking which picture to keep for', items.length, 'contacts');
  return new Promise((resolve) => {
    root.setState({ avatarConflict: { items, account: root.state.accountId, resolve } });
    root._session.add(() => resolve({}));
  });
}

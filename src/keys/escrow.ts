import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { DEVICE_NAME } from '../foundation/deviceTexts';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { pgpKeyIds, sameKey } from './armour';
import { type Escrow, KeyStore } from './KeyStore';
import { keyTransport } from './keyTransport';
import { openSealedKeys, type SealedKeys, sealKeys } from './sealedKeys';
import { serverAnswer } from './serverAnswer';

const systems = { android: 'Android', ios: 'iOS' };

export interface EscrowOptions {
  /** Writes although the same key is there already. */
  force?: boolean;
  /** Writes although another key is there. */
  replaceEscrow?: boolean;
  /** Instead of the signed-in one. */
  password?: string;
  /** The phone's pair, closed with the password already. */
  sealed?: SealedKeys | undefined;
}

/**
 * The server keeps the private key for the account's next phone, sealed with the account password. These operations
 * bring this phone and that copy into line.
 */
export const keyEscrow = operations({
  _keyStoreDeviceName(): string {
    return `Nuvra on ${DEVICE_NAME || 'unknown device'} (${systems[phone.device.os]})`;
  },

  _keyStoreGet(): KeyStore {
    this._keyStore ??= makeKeyStore(this);
    this._keyStore.setAccount(this.state.accountId || null);
    return this._keyStore;
  },

  /**
   * Fails when the server does. A plain call joins the one that runs; one with options has a wish of its own, and comes
   * after it.
   */
  _keyEscrowEnsure(account: string, options?: EscrowOptions): Promise<void> {
    const running = this._escrowCheck?.account === account ? this._escrowCheck : null;
    if (running && !options) return running.done;
    const check = (): Promise<void> => checkEscrow(this, account, options ?? {});
    const mine = { account, done: running ? running.done.then(check, check) : check() };
    this._escrowCheck = mine;
    const end = (): void => {
      if (this._escrowCheck === mine) this._escrowCheck = null;
    };
    mine.done.then(end, end);
    return mine.done;
  },

  /**
   * Before another pair takes the place of the one that the server keeps: it may be the last copy, say of a lost tablet's.
   * False when only its old password could still open it here.
   */
  async _keepEscrowedKeys(account: string): Promise<boolean> {
    const { keys, password } = this.state;
    const { keys: escrowed } = this._keyStoreGet().escrow;
    if (!escrowed || sameKey(escrowed.public, keys?.public ?? '')) return true;
    if (await this._isArchived(account, escrowed.public)) return true;
    const opened = await openSealedKeys(escrowed, password);
    await this._archiveKeys(account, opened ?? { public: escrowed.public, private: escrowed.sealed });
    if (opened) await this._openWhatWasClosed(account);
    return opened !== null;
  },

  /** Names one attempt to open it: this copy, this phone's key, this password. */
  _escrowSignature(password: string): string {
    const [ownKey] = pgpKeyIds(this.state.keys?.public ?? '');
    return [this._keyStoreGet().escrow.etag, ownKey?.keyId, phone.crypto.sha256(password)].join(' ');
  },

  /** Also tells the state: a change makes the app decide anew. */
  async _askForPublishedKey(): Promise<string | null> {
    const { account } = this.state;
    if (!account) throw new Error('no account');
    const key = await serverAnswer<string | null>((answered) =>
      account.checkIfKeyExists((published) => answered(null, published)),
    );
    this._publishedKeyFound(account, key);
    return key;
  },
});

/** One that can't be opened was left there under an old password. */
async function isGoodEscrow(root: Nuvra, { keys, isNews }: Escrow, password: string): Promise<boolean> {
  const signature = root._escrowSignature(password);
  if (root._abEscrowVerifiedSig === signature) return true;
  const opens = (await openSealedKeys(keys!, password)) !== null;
  if (opens) root._abEscrowVerifiedSig = signature;
  else timestampedLog('[keys] the private key on the server has another password', isNews ? 'since now' : '');
  // Two phones with different passwords would overwrite each other for ever.
  return opens || isNews;
}

function makeKeyStore(root: Nuvra): KeyStore {
  const store = new KeyStore({
    transport: keyTransport(() => root.state.account),
    deviceId: root.deviceId,
    deviceName: root._keyStoreDeviceName(),
    log: timestampedLog,
    fetched: () => void root.generateKeysIfNecessary(),
  });
  root._session.add(() => store.setAccount(null));
  return store;
}

async function checkEscrow(root: Nuvra, account: string, options: EscrowOptions): Promise<void> {
  if (root._keysLoadedForAccount !== account || root.state.keyStatus.existsLocal === undefined) return;
  const password = options.password ?? root.state.password;
  if (!password) return timestampedLog('[keys] escrow not checked: no password');
  const store = root._keyStoreGet();
  if (!store.known) await store.fetch('escrow check');
  if (!root._isSignedIn(account)) return;
  if (!store.known) throw new Error('The server does not say whether it keeps a private key');
  if (store.escrow.state === 'unsupported') return timestampedLog('[keys] the server keeps no private keys');
  // When another device was quicker, everything is looked at once more.
  const isDone = (await alignEscrow(root, account, password, options)) || !root._isSignedIn(account);
  if (!isDone && !(await alignEscrow(root, account, password, options)))
    throw new Error('Another device keeps changing the private key on the server');
}

/** False when another device has written meanwhile. */
async function alignEscrow(root: Nuvra, account: string, password: string, options: EscrowOptions): Promise<boolean> {
  if (!root.state.keys?.private) {
    await restoreFromEscrow(root, account, password);
    return true;
  }
  const isDue = await escrowNeedsWriting(root, account, password, options);
  const { keys } = root.state;
  if (!isDue || !keys?.private || !root._isSignedIn(account)) return true;
  const isSealed = options.sealed && sameKey(options.sealed.public, keys.public);
  const sealed = isSealed ? options.sealed! : await sealKeys(keys, password);
  await root._keepEscrowedKeys(account);
  if (!root._isSignedIn(account)) return true;
  const isStored = await root._keyStoreGet().store(sealed);
  if (isStored && root._isSignedIn(account)) root._abEscrowVerifiedSig = root._escrowSignature(password);
  return isStored;
}

async function restoreFromEscrow(root: Nuvra, account: string, password: string): Promise<void> {
  const { keys } = root._keyStoreGet().escrow;
  const signature = root._escrowSignature(password);
  if (!keys || root._abRestoreFailedSig === signature) return;
  const restored = await openSealedKeys(keys, password);
  if (!root._isSignedIn(account)) return;
  if (!restored) {
    timestampedLog('[keys] the private key on the server does not open with the account password');
    root._abRestoreFailedSig = signature;
    return root._surfaceOrHoldKeyModal('escrow not opened');
  }
  if (!(await root.savePrivateKey(restored, 'escrow')) || !root._isSignedIn(account)) return;
  root._abEscrowVerifiedSig = root._escrowSignature(password);
  root.hideImportPrivateKeyModal();
}

async function escrowNeedsWriting(
  root: Nuvra,
  account: string,
  password: string,
  options: EscrowOptions,
): Promise<boolean> {
  const { escrow } = root._keyStoreGet();
  const own = root.state.keys!.public;
  if (!escrow.keys) return true;
  if (sameKey(escrow.keys.public, own)) return options.force || !(await isGoodEscrow(root, escrow, password));
  if (options.replaceEscrow) return true;
  // What is published decides which of the two is outdated.
  const published = await root._askForPublishedKey();
  return root._isSignedIn(account) && published !== null && sameKey(published, own);
}

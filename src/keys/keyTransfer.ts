import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { KEY_IMPORTED, PRIVATE_KEY } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { pathSegment } from '../foundation/pathSegment';
import { phone } from '../platform/phone';
import { sameKey } from './armour';
import { openSealedKeys, readSealedKeys, sealKeys, writeSealedKeys } from './sealedKeys';
import { serverAnswer } from './serverAnswer';
import type { AccountKeys } from './state';

/** Carries the key pair to the user's other phones and into files, and back. */
export const keyTransfer = operations({
  /** Answers whether it went out. The code never travels with it. */
  async exportPrivateKey(code: string, byEmail = false): Promise<boolean> {
    const { accountId, keys } = this.state;
    const session = this._session;
    if (!keys?.private) return false;
    try {
      const text = writeSealedKeys(await sealKeys(keys, code));
      if (!session.lasts) return false;
      if (byEmail) await shareKeyFile(accountId, text);
      // Whoever reads the journal could try all codes: both phones are at hand, so it need not stay there.
      else await sendToOwnPhones(this, PRIVATE_KEY, text, { skipJournal: true });
      return true;
    } catch (error) {
      const { message } = error as Error;
      if (message !== 'User did not share') timestampedLog('[keys] private key not exported:', message);
      return false;
    }
  },

  /** From another phone of the user. */
  handleRemotePrivateKey(text: string): void {
    const offered = readSealedKeys(text);
    if (!offered) return timestampedLog('[keys] another device has sent no private key that can be read');
    const { keys } = this.state;
    if (keys?.private && sameKey(offered.public, keys.public)) {
      this.hideImportPrivateKeyModal();
      this.postSystemNotification('Private key is the same');
      void this.sendPublicKey(this.state.accountId, true);
      return;
    }
    this.setState({
      privateKey: text,
      showImportPrivateKeyModal: true,
      privateKeyImportStatus: '',
      privateKeyImportSuccess: false,
    });
  },

  /** Imports the offered pair. Without a code it is taken to be sealed with the account password. */
  async decryptPrivateKey(code: string): Promise<void> {
    const { password, privateKey } = this.state;
    const session = this._session;
    const offered = readSealedKeys(privateKey ?? '');
    const keys = offered && (await openSealedKeys(offered, code || password));
    // Closed while the key is being opened, nothing is imported.
    if (!session.lasts || this.state.privateKey !== privateKey) return;
    if (!keys) return tellImport(this, 'Incorrect code');
    const isStored = await this._adoptKeys(keys, 'imported');
    if (!session.lasts) return;
    if (!isStored) return tellImport(this, 'The private key could not be stored');
    tellImport(this, 'Private key imported', true);
    try {
      await sendToOwnPhones(this, KEY_IMPORTED, 'Private key imported on another device');
    } catch (error) {
      timestampedLog('[keys] the other devices do not know of the import:', (error as Error).message);
    }
  },

  async restorePrivateKey(keys: AccountKeys): Promise<void> {
    const isStored = await this._adoptKeys(keys, 'restored');
    this.postSystemNotification(isStored ? 'Private key restored' : 'Cannot restore private key');
  },
});

async function shareKeyFile(account: string, text: string): Promise<void> {
  const { files, sharing } = phone;
  const filename = `private-key-${pathSegment(account)}.asc`;
  const path = `${files.caches}/${filename}`;
  try {
    await files.writeText(path, text);
    await sharing.share({ subject: 'Private key', url: `file://${path}`, type: 'application/pgp-keys', filename });
  } finally {
    await files.remove(path).catch(() => undefined);
  }
}

async function sendToOwnPhones(
  root: Nuvra,
  contentType: string,
  text: string,
  options: { skipJournal?: boolean } = {},
): Promise<void> {
  const { account, accountId } = root.state;
  if (!account || !root.canSend()) throw new Error('Not connected to the server');
  const about = { id: phone.crypto.uuid(), timestamp: new Date(), ...options };
  await serverAnswer((answered) => account.sendMessage(accountId, text, contentType, about, answered));
}

/** Only whoever still looks at the dialog: it opens the next time without old news. */
function tellImport(root: Nuvra, privateKeyImportStatus: string, privateKeyImportSuccess = false): void {
  root.setState(({ showImportPrivateKeyModal }) =>
    showImportPrivateKeyModal ? { privateKeyImportStatus, privateKeyImportSuccess } : null,
  );
}

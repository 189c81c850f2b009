import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { sameKey } from './armour';
import { readSealedKeys, writeSealedKeys } from './sealedKeys';

/** Each reconnection raises the same question, and the user may have closed it. */
const ASK_AGAIN_AFTER_MS = 60 * 60 * 1000;

/** When the key dialogs open and close. */
export const keyDialogs = operations({
  /** Opens the import dialog by itself, but not before everything is known that could make it needless. */
  _surfaceOrHoldKeyModal(reason: string): void {
    const { accountId, keyDifferentOnServer, keys, keyStatus, showImportPrivateKeyModal } = this.state;
    this._pendingKeyModal = false;
    if (keys?.private && !keyDifferentOnServer) return;
    if (mayKeysStillArrive(this)) {
      timestampedLog('[keys] import dialog held:', reason);
      this._pendingKeyModal = true;
      return;
    }
    const about = [accountId, keys?.public, keyStatus.serverPublicKey].join(' ');
    const { _keyQuestion: last } = this;
    const isRepeated = last?.about === about && Date.now() - last.at < ASK_AGAIN_AFTER_MS;
    if (isRepeated && !showImportPrivateKeyModal) return;
    timestampedLog('[keys] import dialog:', reason);
    this._keyQuestion = { about, at: Date.now() };
    this.showImportPrivateKeyModal();
  },

  /** Offers what the server keeps, unless another device has sent the same key, closed with a code. */
  showImportPrivateKeyModal(): void {
    const { keys: escrowed } = this._keyStoreGet().escrow;
    this.setState(({ keys, privateKey, privateKeyImportStatus: status, privateKeyImportSuccess: isOldNews }) => {
      const known = [keys?.public, readSealedKeys(privateKey ?? '')?.public];
      const isNew = escrowed && !known.some((key) => sameKey(escrowed.public, key ?? ''));
      return {
        showImportPrivateKeyModal: true,
        privateKey: isNew ? writeSealedKeys(escrowed) : privateKey,
        privateKeyImportStatus: isOldNews ? '' : status,
        privateKeyImportSuccess: false,
      };
    });
  },

  hideImportPrivateKeyModal(): void {
    this.setState({
      showImportPrivateKeyModal: false,
      privateKey: null,
      privateKeyImportStatus: '',
      privateKeyImportSuccess: false,
    });
  },

  showExportPrivateKeyModal(): void {
    this.setState({ showExportPrivateKeyModal: true });
  },

  hideExportPrivateKeyModal(): void {
    this.setState({ showExportPrivateKeyModal: false, privateKey: null });
  },

  showRestoreKeyModal(): void {
    this.setState({ showRestoreKeyModal: true });
  },

  hideRestoreKeyModal(): void {
    this.setState({ showRestoreKeyModal: false });
  },
});

function mayKeysStillArrive(root: Nuvra): boolean {
  const { accountId, keys, password } = root.state;
  const { escrow, known } = root._keyStoreGet();
  const isUntried = escrow.keys !== null && root._abRestoreFailedSig !== root._escrowSignature(password);
  return !known || (!keys?.private && isUntried) || root._abImportDoneForAccount !== accountId;
}

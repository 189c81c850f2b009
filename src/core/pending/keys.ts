import type { Contact } from '../../contacts/contact';
import type { AccountKeys } from '../../keys/state';
import { answers, resolves, standIns } from './standIn';

export interface EscrowOptions {
  force?: boolean;
  replaceEscrow?: boolean;
  password?: string;
}

/** What registration uses of the key store. */
export interface KeyStoreLike {
  readonly known: boolean;
  fetch(reason: string): Promise<unknown>;
  setAccount(account: string | null): void;
  handleChanged(content: string): boolean;
}

const noKeyStore: KeyStoreLike = {
  known: true,
  fetch: async () => undefined,
  setAccount: () => undefined,
  handleChanged: () => false,
};

export const pendingKeys = standIns({
  _keyStoreDeviceName: answers<() => string>('Nuvra'),
  _keyStoreGet: answers<() => KeyStoreLike>(noKeyStore),
  _keyEscrowEnsure: resolves<(account: string, options?: EscrowOptions) => Promise<void>>(),
  generateKeysIfNecessary: resolves<() => Promise<void>>(),
  generateKeys: resolves<(force?: boolean) => Promise<void>>(),
  savePrivateKey: resolves<(keys: AccountKeys, source: string) => Promise<boolean>>(false),
  useExistingKeys: resolves<() => Promise<void>>(),
  forgetStoredKeys: resolves<(account: string) => Promise<void>>(),
  sendPublicKey: resolves<(address?: string, force?: boolean) => Promise<void>>(),
  sendPublicKeyToUri: resolves<(address: string) => Promise<void>>(),
  lookupPublicKey: answers<(contact: Contact, options?: { speculative?: boolean }) => void>(),
  publicKeyReceived: resolves<(answer: { uri: string; publicKey: string | null }) => Promise<void>>(),
  savePublicKey: resolves<(address: string, key: string, options?: { unsolicited?: boolean }) => Promise<void>>(),
  savePublicKeySync: resolves<(address: string, key: string) => Promise<void>>(),
  deletePublicKey: resolves<(address: string) => Promise<void>>(),
  _surfaceOrHoldKeyModal: answers<(reason: string) => void>(),
  showImportPrivateKeyModal: answers<() => void>(),
  hideImportPrivateKeyModal: answers<() => void>(),
  showExportPrivateKeyModal: answers<() => void>(),
  hideExportPrivateKeyModal: answers<() => void>(),
  showRestoreKeyModal: answers<() => void>(),
  hideRestoreKeyModal: answers<() => void>(),
  exportPrivateKey: resolves<(code: string, byEmail?: boolean) => Promise<boolean>>(false),
  handleRemotePrivateKey: answers<(text: string) => void>(),
  decryptPrivateKey: resolves<(code: string) => Promise<void>>(),
  restorePrivateKey: resolves<(keys: AccountKeys) => Promise<void>>(),
});

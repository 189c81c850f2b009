/** Armoured texts; either may be empty. */
export interface AccountKeys {
  public: string;
  private: string;
}

export interface KeyStatus {
  existsLocal?: boolean;
  existsOnServer?: boolean;
  serverPublicKey?: string | null;
}

/** The same object when nothing is new: each other one makes the app decide about the keys again. */
export function withNews(status: KeyStatus, news: KeyStatus): KeyStatus {
  const isKnown = (Object.keys(news) as (keyof KeyStatus)[]).every((name) => news[name] === status[name]);
  return isKnown ? status : { ...status, ...news };
}

/** All of it is the account's. */
export interface KeysState {
  /** Null until the account's row has been read. */
  keys: AccountKeys | null;
  /** Changed by `withNews` alone. */
  keyStatus: KeyStatus;
  keyEscrowChecked: boolean;
  /** The published key is not this phone's. */
  keyDifferentOnServer: boolean;
  showImportPrivateKeyModal: boolean;
  showExportPrivateKeyModal: boolean;
  showRestoreKeyModal: boolean;
  /** Text offered for import. */
  privateKey: string | null;
  privateKeyImportStatus: string;
  privateKeyImportSuccess: boolean;
  generatingKey: boolean;
}

export const keysStateOfAccount = (): KeysState => ({
  keys: null,
  keyStatus: {},
  keyEscrowChecked: false,
  keyDifferentOnServer: false,
  showImportPrivateKeyModal: false,
  showExportPrivateKeyModal: false,
  showRestoreKeyModal: false,
  privateKey: null,
  privateKeyImportStatus: '',
  privateKeyImportSuccess: false,
  generatingKey: false,
});

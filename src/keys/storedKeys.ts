import type { SaveReason } from '../contacts/saveReasons';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { findBlocks, pgpKeyIds, sameKey } from './armour';
import { archivePrefix } from './formerKeys';
import { type AccountKeys, withNews } from './state';

export type KeySource = 'generated' | 'escrow' | 'imported' | 'restored';

const infoKey = (account: string): string => `keyinfo:${account}`;

/** The pair as it lies on the phone. What was sealed for an older one can still be opened: none is ever thrown away. */
export const storedKeys = operations({
  /** Answers whether the pair is stored. */
  async savePrivateKey(keys: AccountKeys, source: KeySource): Promise<boolean> {
    const { accountId } = this.state;
    const session = this._session;
    try {
      await archiveReplacedKeys(this, accountId, keys);
      const hidden = await phone.secrets.protect(keys.private);
      const { rowsAffected } = await this.ExecuteQuery(
        'update accounts set public_key = ?, private_key = ? where account = ?',
        [keys.public, hidden, accountId],
      );
      if (rowsAffected !== 1) throw new Error(`${rowsAffected} accounts changed`);
    } catch (error) {
      timestampedLog('[keys] not stored:', source, (error as Error).message);
      return false;
    }
    timestampedLog('[keys] stored:', source, pgpKeyIds(keys.public)[0]?.keyId);
    await noteNewKeys(accountId, keys, source);
    if (session.lasts) this._useKeys(keys);
    await this._openWhatWasClosed(accountId, source !== 'generated');
    return true;
  },

  async _isArchived(account: string, publicKey: string): Promise<boolean> {
    const [ids] = pgpKeyIds(publicKey);
    const archived = ids && (await jsonStore.get<AccountKeys>(archivePrefix(account) + ids.keyId).catch(() => null));
    return !!archived && findBlocks(archived.private).private.length > 0;
  },

  /** The private key may still be sealed with a password that nobody here knows. */
  async _archiveKeys(account: string, keys: AccountKeys): Promise<void> {
    const [ids] = pgpKeyIds(keys.public || keys.private);
    const name = ids?.keyId ?? phone.crypto.sha256(keys.private).slice(0, 16);
    await jsonStore.set(archivePrefix(account) + name, { ...keys, at: new Date().toISOString() });
    this._formerKeys = null;
  },

  /** Whoever publishes the key next must find the new one in the state. */
  _useKeys(keys: AccountKeys): void {
    this.sentPublicKeyUris.clear();
    this._toldNewKey.clear();
    this.setState(({ keyStatus }) => ({ keys, keyStatus: withNews(keyStatus, { existsLocal: true }) }));
    this._maybeTriggerPushPermissionAfterKeys('savePrivateKey');
    void this._giveOwnContactKey('PGP key generated');
  },

  /** The phone has got another private key, even if only for the archive. Others may have written to that one before. */
  async _openWhatWasClosed(account: string, isKnownToOthers = true): Promise<void> {
    try {
      await this.ExecuteQuery('update messages set encrypted = 1 where account = ? and encrypted = 3', [account]);
    } catch (error) {
      timestampedLog('[keys] messages for another key not marked:', (error as Error).message);
    }
    if (!this._isSignedIn(account)) return;
    void openChatAnew(this);
    void this._openNewestTexts();
    // What came live is not kept while it can't be opened, but it is still in the journal.
    if (isKnownToOthers && this.canSend()) this._requestRegisteredJournalSync();
  },

  /** The own contact shows the account's own key. */
  async _giveOwnContactKey(origin: SaveReason): Promise<void> {
    if (!(await this.waitForContactsLoaded())) return;
    const { accountId, keys } = this.state;
    const contact = this.lookupContact(accountId);
    if (!contact || !keys?.public || sameKey(contact.publicKey ?? '', keys.public)) return;
    contact.publicKey = keys.public;
    await this.saveNuvraContact(contact.uri, contact, origin);
  },
});

/** Files of other chats are tried again when they are seen. */
async function openChatAnew(root: Nuvra): Promise<void> {
  const { selectedContact } = root.state;
  if (!selectedContact) return;
  await root.getMessages(selectedContact, { origin: 'new-key' });
  for (const { metadata } of root.state.contactMessages)
    if (metadata.local_url?.endsWith('.asc')) void root.decryptFile(metadata as FileTransferMetadata);
}

async function archiveReplacedKeys(root: Nuvra, account: string, { private: next }: AccountKeys): Promise<void> {
  const [row] = rowsOf(
    await root.ExecuteQuery('select public_key, private_key from accounts where account = ?', [account]),
  );
  const old: AccountKeys = {
    public: String(row?.['public_key'] ?? ''),
    private: await phone.secrets.reveal(String(row?.['private_key'] ?? '')),
  };
  if (old.private && !sameKey(old.private, next)) await root._archiveKeys(account, old);
}

/** The pair is stored by now: what fails here does not undo that. */
async function noteNewKeys(account: string, keys: AccountKeys, source: KeySource): Promise<void> {
  const fingerprint = pgpKeyIds(keys.public)[0]?.fingerprint ?? '';
  try {
    await jsonStore.set(infoKey(account), { source, fingerprint, at: new Date().toISOString() });
  } catch (error) {
    timestampedLog('[keys] where the new key is from is not noted:', (error as Error).message);
  }
}

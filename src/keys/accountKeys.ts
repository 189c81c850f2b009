import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { showThemedAlert } from '../core/ui/themedAlert';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { sameKey } from './armour';
import { decideOnKeys, type KeyDecision } from './keyDecision';
import { type SealedKeys, sealKeys } from './sealedKeys';
import type { AccountKeys } from './state';
import type { KeySource } from './storedKeys';

const ESCROW_WITHIN_MS = 30_000;
const LAST_COPY =
  'The server keeps another private key of your account, which your password does not open. Unless another device still has it, messages that only this key opens are lost.';

/** How the account gets its one key pair, and everybody the right half of it. */
export const accountKeys = operations({
  /**
   * Runs whenever more is known about the keys, and looks only at what is known by then: whatever is still missing calls
   * it again.
   */
  async generateKeysIfNecessary(): Promise<void> {
    const { accountId, keyStatus } = this.state;
    if (!areKeysRead(this, accountId) || keyStatus.existsLocal === undefined) return;
    const work = this._keyWork;
    if (work.account === accountId && work.running > 0) {
      work.isDecisionDue = true;
      return;
    }
    try {
      if (keyStatus.existsOnServer !== undefined) await whileKeysWait(this, () => settleKeys(this, accountId));
      else if (this.state.account?.registrationState === 'registered') await this._askForPublishedKey();
    } catch (error) {
      timestampedLog('[keys] no decision:', (error as Error).message);
    }
  },

  /** With `force` the new pair takes the place of one that is there. */
  async generateKeys(force = false): Promise<void> {
    const { accountId, generatingKey, keys, password } = this.state;
    if (!areKeysRead(this, accountId) || generatingKey || (keys?.private && !force)) return;
    const session = this._session;
    this.setState({ generatingKey: true });
    let isDone = false;
    try {
      const made = await phone.pgp.generate(accountId);
      // In advance: whoever closes the app after the key is published must not leave the next phone without it.
      const sealed = password ? await sealKeys(made, password).catch(() => undefined) : undefined;
      const isWanted = force || (await isWithoutKeys(this));
      if (isWanted && areKeysRead(this, accountId)) isDone = await this._adoptKeys(made, 'generated', sealed);
    } catch (error) {
      timestampedLog('[keys] no pair was made:', (error as Error).message);
    }
    if (!session.lasts) return;
    this.setState({ generatingKey: false });
    if (force) this.postSystemNotification(isDone ? 'New private key generated' : 'Cannot generate private key');
  },

  _replaceKeys(): Promise<void> {
    return this.generateKeys(true);
  },

  /** The common end of making, importing and restoring a pair. Answers whether it is the account's now. */
  _adoptKeys(keys: AccountKeys, source: KeySource, sealed?: SealedKeys): Promise<boolean> {
    const session = this._session;
    return whileKeysWait(this, async () => {
      const isStored = await this.savePrivateKey(keys, source);
      if (isStored && session.lasts) await announceKeys(this, sealed);
      return isStored;
    });
  },

  /** The user keeps this phone's pair, though another one is published. */
  async useExistingKeys(): Promise<void> {
    const { accountId } = this.state;
    const session = this._session;
    const announce = (): Promise<void> => whileKeysWait(this, () => announceKeys(this));
    this.hideImportPrivateKeyModal();
    const isKept = await whileKeysWait(this, () => this._keepEscrowedKeys(accountId));
    if (!session.lasts) return;
    if (isKept) return announce();
    showThemedAlert('Replace the other key?', LAST_COPY, [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Replace it', style: 'destructive', onPress: () => void (session.lasts && announce()) },
    ]);
  },
});

/** Before that, a new pair could take the place of one that lies on the phone. */
function areKeysRead(root: Nuvra, account: string): boolean {
  return account !== '' && root._keysLoadedForAccount === account && root._isSignedIn(account);
}

/** Making a pair takes seconds: meanwhile one may have come, here or on another new phone. */
async function isWithoutKeys(root: Nuvra): Promise<boolean> {
  return (await root._askForPublishedKey()) === null && !root.state.keys?.private;
}

const logEscrowFailure = (error: Error): void =>
  timestampedLog('[keys] the private key on the server was not looked after:', error.message);

/** A decision in the middle of this work would judge a state between two steps. */
async function whileKeysWait<Answer>(root: Nuvra, work: () => Promise<Answer>): Promise<Answer> {
  const { accountId: account } = root.state;
  if (root._keyWork.account !== account) root._keyWork = { account, running: 0, isDecisionDue: false };
  const mine = root._keyWork;
  mine.running += 1;
  try {
    return await work();
  } finally {
    mine.running -= 1;
    if (mine.running === 0 && mine.isDecisionDue) {
      mine.isDecisionDue = false;
      void root.generateKeysIfNecessary();
    }
  }
}

async function settleKeys(root: Nuvra, account: string): Promise<void> {
  // The user has decided already; the published key follows as soon as the server takes it.
  if (root._keyChosenFor === account) await root.sendPublicKey();
  if (root._keyChosenFor === account || !root._isSignedIn(account)) return;
  const { addressBookServer, keys, keyStatus } = root.state;
  const decision = decideOnKeys({
    own: keyStatus.existsLocal ? keys!.public : null,
    published: keyStatus.serverPublicKey ?? null,
    escrow: root._keyStoreGet().escrow.state,
    isNewAccount: root._enrolledAccountId === account,
  });
  timestampedLog('[keys] decision:', decision);
  if (decision === 'wait') {
    // Whoever has published none has no other, as a rule: they don't wait for good for a server that can't say so.
    if (keyStatus.serverPublicKey === null)
      root._session.after(ESCROW_WITHIN_MS, () => root.setState({ keyEscrowChecked: true }));
    return;
  }
  await carryOut(root, decision, account);
  if (!root._isSignedIn(account)) return;
  root.setState({ keyEscrowChecked: true });
  // Otherwise the address book looks after the escrow.
  if (!addressBookServer) void root._keyEscrowEnsure(account).catch(logEscrowFailure);
}

async function carryOut(root: Nuvra, decision: KeyDecision, account: string): Promise<void> {
  switch (decision) {
    case 'publish':
    case 'in step':
    case 'different':
      // The question has answered itself.
      if (root.state.keyDifferentOnServer && decision !== 'different') root.hideImportPrivateKeyModal();
      root.setState({ keyDifferentOnServer: decision === 'different' });
      if (decision === 'publish') await root.sendPublicKey();
      if (decision === 'different') await askAboutPublishedKey(root, account);
      break;
    case 'restore':
      await root._keyEscrowEnsure(account);
      break;
    case 'ask':
      root._surfaceOrHoldKeyModal('no private key');
      break;
    case 'generate':
      await root.generateKeys();
      break;
  }
}

async function askAboutPublishedKey(root: Nuvra, account: string): Promise<void> {
  const known = root.state.keyStatus.serverPublicKey ?? '';
  const published = await root._askForPublishedKey().catch(() => known);
  // Nobody tells a phone that the others have changed it since: what is new makes the app decide anew.
  if (!root._isSignedIn(account) || published !== known) return;
  const store = root._keyStoreGet();
  // While the phone was away, nobody told it that the escrow has changed too.
  if (root._escrowSoughtFor !== published && !sameKey(store.escrow.keys?.public ?? '', published)) {
    root._escrowSoughtFor = published;
    await store.fetch('another key is published');
  }
  if (root._isSignedIn(account)) root._surfaceOrHoldKeyModal('another key is published');
}

/** Published first: until then, other phones take the new escrow for an outdated one. */
async function announceKeys(root: Nuvra, sealed?: SealedKeys): Promise<void> {
  const { accountId } = root.state;
  const session = root._session;
  await root.sendPublicKey(accountId, true);
  if (session.lasts) void root._keyEscrowEnsure(accountId, { replaceEscrow: true, sealed }).catch(logEscrowFailure);
}

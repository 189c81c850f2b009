import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { USER_AGENT } from '../foundation/deviceTexts';
import { timestampedLog } from '../foundation/log';

/** What is due once this phone has caught up for the first time. */
export const firstSync = operations({
  async afterFirstSync(): Promise<void> {
    await this.waitForContactsLoaded();
    this._firstJournalSyncDone = true;
    if (this._notifPromptDeferred) {
      this._notifPromptDeferred = false;
      void this.requestNotificationsPermission();
      this._maybeTriggerPushPermissionAfterKeys('post-journal-sync');
    }
    // A downloaded configuration brings the contacts for test calls itself.
    if (!(await downloadTestNumbers(this))) this.createTestNumbers();
    await sendActivationNote(this);
  },
});

async function downloadTestNumbers(root: Nuvra): Promise<boolean> {
  const { testNumbers, configurationUrl, defaultDomain } = root.state;
  if (testNumbers?.length || !configurationUrl || !defaultDomain) return false;
  try {
    return !!(await root.downloadNuvraConfiguration(defaultDomain, configurationUrl));
  } catch (error) {
    timestampedLog('[server] the configuration could not be downloaded:', (error as Error).message);
    return false;
  }
}

/** Under the device's id. A new account has its first sync twice: sent again, the note would go above all chats. */
async function sendActivationNote(root: Nuvra): Promise<void> {
  if (await root._isStored(root.deviceId)) return;
  await root.sendMessage(root.state.accountId, {
    _id: root.deviceId,
    key: root.deviceId,
    text: `Account activated on ${USER_AGENT}`,
    createdAt: new Date(),
    direction: 'outgoing',
    contentType: 'text/plain',
    metadata: {},
    user: {},
  });
}

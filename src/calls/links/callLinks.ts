import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';
import type { CallLinksAnswer, CallLinksOperation, CallLinksParameters } from '../../nuvrartc/types';

const ANSWER_WITHIN_MS = 15_000;

/** Links by which people without an account can call. */
export const callLinks = operations({
  /** Rejects with what to tell the user. */
  callLinks(operation: CallLinksOperation, parameters: CallLinksParameters = {}): Promise<CallLinksAnswer> {
    const { account } = this.state;
    const owner = operation === 'create' ? { deviceId: this.deviceId, deviceName: this._keyStoreDeviceName() } : {};
    return new Promise((resolve, reject) => {
      if (!account) return reject(new Error('Not connected to the server'));
      if (!account.callLinks) {
        timestampedLog('[call-links] the account has no call links');
        return reject(new Error('This build of the app does not support call links'));
      }
      this.owned.after(ANSWER_WITHIN_MS, () => reject(new Error('The server did not answer')));
      account.callLinks(operation, { ...parameters, ...owner }, (error, answer) => {
        if (error || !answer) return reject(new Error(error ?? 'The server did not answer'));
        timestampedLog('[call-links]', operation, answer.links.length, 'links');
        resolve(answer);
      });
    });
  },

  toggleCallMeMaybeModal(): void {
    this.setState({ showCallMeMaybeModal: !this.state.showCallMeMaybeModal });
  },

  /** A call, or somebody's message, may have closed it already. */
  hideCallMeMaybeModal(): void {
    this.setState({ showCallMeMaybeModal: false });
  },
});

import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { PushPayload } from '../platform/push';
import { phone } from '../platform/phone';
import { keepForLater } from './pendingActions';
import { isMeantFor, type Pushed, readPush } from './pushPayload';

type Announced = Exclude<Pushed, { event: 'cancel' | 'message' }>;

export const callPushes = operations({
  /** Android: every push, whether the app is in front or not. */
  async handleFirebasePush(payload: PushPayload): Promise<void> {
    const pushed = readPush(payload);
    if (!pushed) return timestampedLog('[push] nothing that can be dealt with:', payload.event);
    if (pushed.event === 'cancel') this.cancelIncomingCall(pushed.callUUID);
    else if (pushed.event !== 'message') await announce(this, pushed);
    else if (this.state.appState !== 'active') await keepForLater(payload);
    else if (isMeantFor(this.state.accountId, pushed)) await this._showPushedMessage(pushed);
  },

  /** iOS: the pushes for calls, which also start the app. */
  async _onNotificationReceivedBackground(payload: PushPayload): Promise<void> {
    const pushed = readPush(payload);
    if (pushed?.event === 'cancel') {
      if (this.cancelIncomingCall(pushed.callUUID)) phone.push.presentLocal('Call cancelled');
      this.resetStartedByPush('cancel');
    } else if (pushed?.event === 'message') phone.push.presentLocal('Messages received');
    else if (pushed) {
      this.startedByPush = true;
      await announce(this, pushed);
    }
    if (phone.push.wokenByPush()) phone.push.handled(payload['session-id'] ?? '');
  },
});

/** Whether it may ring is decided once the app knows the user's settings and people. */
async function announce(root: Nuvra, pushed: Announced): Promise<void> {
  const { callUUID, from, media, name } = pushed;
  await root._knowsCallers();
  if (root.unmounted) return;
  if (!isMeantFor(root.state.accountId, pushed)) {
    timestampedLog('[call]', callUUID, 'Not for my account:', pushed.account);
    return root.resetStartedByPush('another account');
  }
  if (pushed.event === 'call') await root.incomingCallFromPush(callUUID, from, name, media);
  else {
    root.incomingConference(callUUID, pushed.room, from, name, { audio: true, video: media === 'video' }, 'push');
    root._startedForNothing(callUUID);
  }
  const { _incoming_conferences, _pushCalls } = root.callKeeper ?? {};
  const isAnnounced = _pushCalls?.has(callUUID) || _incoming_conferences?.has(callUUID);
  if (isAnnounced && name && phone.device.os === 'ios') root.applyPushDisplayName(from, name, 'iosPushDisplayName');
}

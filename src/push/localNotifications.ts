import { operations } from '../core/operations';
import { postIosLocalNotification } from '../foundation/iosNotification';
import { timestampedLog } from '../foundation/log';
import type { Message } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { type LocalNotificationData, POSTED_BY_APP } from './localNotificationData';

const MESSAGES = 'nuvra-messages';
const SAME_PEER_AGAIN_MS = 60_000;
/** Worth a notification however short ago the last one was. */
const urgentEvents = new Set(['meeting_arrived', 'meeting_succeeded', 'meeting_proximity_alert']);

export const localNotifications = operations({
  /** For a message that has just been received and stored. */
  notifyIncomingMessage({ id, sender }: Pick<Message, 'id' | 'sender'>): void {
    if (this.isBlockedUri(sender.uri)) return timestampedLog('[message] Reject message from blocked URI', sender.uri);
    const name = this.lookupContact(sender.uri)?.name || sender.uri;
    if (this._isMuted(sender.uri)) {
      timestampedLog('[notifications] muted:', sender.uri);
    } else if (this._isOpenChat(sender.uri)) {
      this.playMessageSound('incoming');
    } else if (phone.device.os === 'ios') {
      this.sendLocalNotification('New message', `From ${name}`, {
        event: 'message',
        from_uri: sender.uri,
        display_name: name,
        to_uri: this.state.accountId,
        message_id: id,
        origin: POSTED_BY_APP,
      });
    }
    if (this.state.currentCall?.remoteIdentity.uri !== sender.uri) return;
    this.vibrate();
    // Above the phone's lock, only the call is to be seen.
    if (this.currentRoute !== '/ready' && !this.phoneWasLocked) this.goBackToHomeFromCall();
  },

  sendLocalNotification(title: string, body: string, data: LocalNotificationData): void {
    const { event, from_uri: peer, message_id: id, to_uri: receiver } = data;
    const { accountId, appState } = this.state;
    if (!peer || this.unmounted || (peer === accountId && receiver === accountId)) return;
    // While the app is away, the server's push shows the message.
    if (event === 'message' && phone.device.os === 'ios' && appState !== 'active') return;
    const now = Date.now();
    const since = now - (this.outgoingNotifications.get(peer) ?? 0);
    if (since < SAME_PEER_AGAIN_MS && !urgentEvents.has(event)) {
      return timestampedLog(`[notifications] ${peer}: not shown, the last one was ${Math.round(since / 1000)} s ago`);
    }
    this.outgoingNotifications.set(peer, now);
    postIosLocalNotification(`msg-${id || `${peer}-${now}`}`, title, body, data);
  },

  /** Shows it also while the app is in front. */
  async displayAndroidMessageNotification({ body, data, subtitle, title }: AndroidNotice): Promise<void> {
    if (this.unmounted) return;
    try {
      await phone.notifications.createChannel({ id: MESSAGES, name: 'Messages', importance: 'high' });
      const timestamp = Date.now();
      await phone.notifications.display({ title, body, subtitle, data, channelId: MESSAGES, bigText: body, timestamp });
    } catch (error) {
      console.log('displayAndroidMessageNotification failed:', error);
    }
  },

  /** Asks the user to come back to the app, and into the room. */
  async displayJoinNotification(): Promise<void> {
    await phone.permissions.request('notifications');
    await phone.notifications.display({ title: 'Join conference', body: 'Tap to join', channelId: 'calls' });
  },
});

interface AndroidNotice {
  title: string;
  body: string;
  subtitle: string;
  data: LocalNotificationData;
}

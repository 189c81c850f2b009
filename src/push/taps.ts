import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isCallRoute } from '../core/routes';
import { showThemedAlert } from '../core/ui/themedAlert';
import { LOCATION, REQUEST } from '../foundation/contentTypes';
import { givenName } from '../foundation/givenName';
import { timestampedLog } from '../foundation/log';
import type { TappedMessage, TappedPush } from '../platform/modules';
import { phone } from '../platform/phone';
import type { PushPayload } from '../platform/push';
import { type LocalNotificationData, POSTED_BY_APP } from './localNotificationData';
import { keepForLater } from './pendingActions';
import { isMeantFor, readPush } from './pushPayload';

/** A chat that never finishes opening must not stay covered. */
const CHAT_OPENS_WITHIN_MS = 12_000;
const ALWAYS_ALLOW = `On the next screen, tap ‘Location’, then choose ‘Always’.

This lets Nuvra keep sharing your live location with your contact when Nuvra is in the background.`;

/** What follows when somebody taps a notice, and on iOS also when one comes while the app runs. */
export const taps = operations({
  /** iOS: a message has come by push. While the app is in front, the connection brings it as well. */
  onRemoteNotification({ data }: { data?: PushPayload }): void {
    const pushed = readPush(data);
    if (pushed?.event !== 'message')
      return timestampedLog('[notifications] Unsupported remote notification:', data?.event);
    const { contentType, from, id } = pushed;
    const name = this.lookupContact(from)?.name || from;
    // Whose it is shows once it is taken up again: an app that starts for it knows no account yet.
    if (this.state.appState !== 'active')
      return void keepForLater({ ...data, display_name: name } as PushPayload).catch((error) =>
        timestampedLog('[notifications] a message is not kept for later:', error),
      );
    const comesAnyway = contentType === REQUEST || contentType === LOCATION;
    if (
      !isMeantFor(this.state.accountId, pushed) ||
      comesAnyway ||
      this._isOpenChat(from) ||
      this.isBlockedUri(from) ||
      this._isMuted(from)
    )
      return;
    this.sendLocalNotification('New message', `From ${name}`, {
      event: 'message',
      from_uri: from,
      display_name: name,
      to_uri: this.state.accountId,
      message_id: id,
      origin: POSTED_BY_APP,
    });
  },

  /** iOS: one of the app's own notices. */
  onLocalNotification({ event, from_uri: peer }: Partial<LocalNotificationData>): void {
    if (event !== 'location_stopped') return;
    if (peer) this.selectChatContact(peer);
    showThemedAlert('Enable background location', ALWAYS_ALLOW, [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Open Settings', onPress: openAppSettings },
    ]);
  },

  /** iOS. */
  onPushTapped({ account, content, contentType, fromUri, messageId }: TappedPush): void {
    if (isMeantFor(this.state.accountId, { account }))
      openTapped(this, { from: fromUri, id: messageId, content, contentType });
  },

  /** Android. */
  onNotificationTapped(tapped: TappedMessage): void {
    const { account, content, contentType, fromDisplayName, fromUri, id } = tapped;
    if (!fromUri) return console.warn('[notifications] a tapped notice names no sender');
    if (!isMeantFor(this.state.accountId, { account })) return; // it has stayed behind in the tray
    if (contentType === REQUEST && content)
      return this._handleNuvraRequest(fromUri, content, { messageId: id, viaPush: true });
    this.selectChatContact(fromUri);
    showChat(this);
    void this.incomingMessageFromPush(id, fromUri, content, contentType, givenName(fromDisplayName) || null);
  },

  /** iOS: the app may have come to the front by a tap. */
  async _drainTappedNotificationOnForeground(): Promise<void> {
    try {
      const notification = await phone.modules.APNSTokenModule?.getInitialNotification();
      if (notification && !this.unmounted) this._routeTappedNotification(notification, 'foreground');
    } catch (error) {
      timestampedLog('[notifications] the tapped notice is lost:', error);
    }
  },

  _routeTappedNotification({ data }: { data: PushPayload }, source: string): void {
    const pushed = readPush(data);
    if (pushed?.event !== 'message' || !isMeantFor(this.state.accountId, pushed)) return;
    timestampedLog('[notifications] tapped:', pushed.from, source);
    openTapped(this, pushed);
  },

  /** Covers the chat until its messages are there. */
  _armChatOpenSpinner(address: string): void {
    const chatOpenUri = this.lookupContact(address)?.uri ?? address;
    this._chatOpenWatchdog?.();
    this.setState({ chatOpenLoading: true, chatOpenUri });
    this._chatOpenWatchdog = this.owned.after(CHAT_OPENS_WITHIN_MS, () => {
      if (!this.state.chatOpenLoading) return;
      timestampedLog('[chat-overlay] watchdog cleared stuck chatOpenLoading for', chatOpenUri);
      this.setState({ chatOpenLoading: false, chatOpenUri: null });
    });
  },
});

interface Tapped {
  from: string;
  id: string;
  content: string;
  contentType: string;
}

function openTapped(root: Nuvra, { content, contentType, from, id }: Tapped): void {
  if (!from) return;
  try {
    if (contentType === REQUEST && content)
      return root._handleNuvraRequest(from, content, { messageId: id, viaPush: true });
    if (contentType === LOCATION) root._registerMeetingRequestFromPush(from, content);
    root._armChatOpenSpinner(from);
    root._openChatAtOnce(from);
    showChat(root);
  } catch (error) {
    timestampedLog('[notifications] the chat of a tapped notice does not open:', error);
  }
}

/** A call goes on behind it, and the screen of one that is over would close it. */
function showChat(root: Nuvra): void {
  const isTalking = isCallRoute(root.currentRoute) && root.callOnScreen?.kind === 'current';
  if (isTalking || root._mayGoHome()) root.changeRoute('/ready', 'back to home');
}

const openAppSettings = (): void =>
  void phone.app.open('app-settings:').catch((error) => console.warn('The settings do not open:', error));

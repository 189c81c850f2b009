import type { LocalNotification, Notifications } from '../../src/platform/notifications';
import type { TappedMessage, TappedPush } from '../../src/platform/modules';
import type { PushPayload } from '../../src/platform/push';
import type { Screen } from '../Screen';
import type { AppPlace } from './AppPlace';

/** The phone's tray, and what follows when somebody taps there. */
export class Notices {
  /** Behind the notices of messages, by their ids. */
  private readonly pushes = new Map<string, PushPayload>();
  /** Why the app was started: told once. */
  private launchPush: PushPayload | null = null;
  private launchUri: string | null = null;

  constructor(
    private readonly screen: Screen,
    private readonly place: AppPlace,
  ) {}

  /** One with the id of an older one takes its place. Without the user's permission, nothing shows. */
  show(notification: LocalNotification, isSilent = false): boolean {
    const { notifications, permissions } = this.screen.view;
    if (permissions.notifications !== 'granted') return false;
    const id = notification.id || crypto.randomUUID();
    const others = notifications.filter((shown) => shown.id !== id);
    this.screen.change({ notifications: [...others, { ...notification, id, ...(isSilent && { isSilent }) }] });
    return true;
  }

  /** One for each sender, and never what they write: that may be sealed. */
  showMessage(contact: string, name: string, push: PushPayload, isSilent: boolean): boolean {
    const id = messageId(contact);
    this.pushes.set(id, push);
    const channelId = 'nuvra-messages';
    return this.show({ id, title: 'New message', body: `From ${name}`, channelId, timestamp: Date.now() }, isSilent);
  }

  /** Of a call that didn't ring. */
  showSuppressedCall(address: string, name: string, reason: string): void {
    const notice = { id: `call ${address}`, title: 'Missed call', body: `From ${name} (${reason})` };
    this.show({ ...notice, channelId: 'calls', timestamp: Date.now() }, true);
  }

  /** Their messages are read. */
  forgetMessages(contact: string): void {
    if (this.pushes.has(messageId(contact))) this.dismiss(messageId(contact));
  }

  dismiss(id: string): void {
    this.pushes.delete(id);
    this.screen.change({ notifications: this.screen.view.notifications.filter((shown) => shown.id !== id) });
  }

  tap(id: string): void {
    const data = this.screen.view.notifications.find((shown) => shown.id === id)?.data;
    // What the app itself has said of a message leads to the same chat.
    const push =
      this.pushes.get(id) ?? (data?.event === 'message' ? { ...data, account: data.to_uri ?? '' } : undefined);
    this.dismiss(id);
    this.place.lock(false);
    const run = this.place.running;
    const isAndroid = this.screen.view.os === 'android';
    if (!run) {
      this.launchPush = push ?? (isAndroid ? null : (data ?? null));
      const link = isAndroid && push ? linkTo(push) : null;
      this.launchUri = link?.startsWith(MESSAGE_LINK) ? link : null;
      return link ? this.place.openFor(link) : this.place.bringToFront();
    }
    this.place.bringToFront();
    if (isAndroid && push) run.emit('notificationTapped', tappedMessage(push));
    if (!isAndroid) run.emit(push ? 'NuvraPushTapped' : 'NuvraNotificationTapped', push ? tappedPush(push) : data);
  }

  takeLaunchPush(): PushPayload | null {
    const push = this.launchPush;
    this.launchPush = null;
    return push;
  }

  takeLaunchUri(): string | null {
    const uri = this.launchUri;
    this.launchUri = null;
    return uri;
  }

  facility(): Notifications {
    return {
      createChannel: async () => undefined,
      display: async (notification) => void this.show(notification),
      setBadge: (badge) => this.screen.change({ badge }),
    };
  }
}

const messageId = (contact: string): string => `message ${contact}`;

const MESSAGE_LINK = 'nuvra://message/';

function linkTo({ content = '', content_type, from_uri = '' }: PushPayload): string {
  if (content_type === 'application/nuvra-location-sharing') return `nuvra://request/meeting/${from_uri}`;
  if (content_type !== 'application/nuvra-request') return `${MESSAGE_LINK}incoming/${from_uri}`;
  return `nuvra://request/${/"request_type"\s*:\s*"meeting"/.test(content) ? 'meeting' : 'location'}/${from_uri}`;
}

const tappedMessage = (push: PushPayload): TappedMessage => ({
  fromUri: push.from_uri ?? '',
  id: push.message_id ?? '',
  content: push.content ?? '',
  contentType: push.content_type ?? '',
  fromDisplayName: push.from_display_name ?? '',
  account: push.account ?? '',
});

const tappedPush = (push: PushPayload): TappedPush => ({
  fromUri: push.from_uri ?? '',
  messageId: push.message_id ?? '',
  content: push.content ?? '',
  contentType: push.content_type ?? '',
  account: push.account ?? '',
});

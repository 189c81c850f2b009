import type { KeyValue } from '../../src/platform/keyValue';
import type { UnreadModule } from '../../src/platform/modules';
import type { Permissions } from '../../src/platform/permissions';
import type { Push, PushMessage, PushPayload } from '../../src/platform/push';
import { guarded } from '../guarded';
import { Listeners } from '../Listeners';
import type { Run } from '../Run';
import type { Screen } from '../Screen';
import type { AppPlace } from './AppPlace';
import type { CallCards } from './CallCards';
import type { CallEvents } from './CallEvents';
import type { DoNotDisturb } from './DoNotDisturb';
import type { KnownPeople, Verdict } from './KnownPeople';
import type { NativeLog } from './NativeLog';
import type { Notices } from './Notices';
import type { PushLine } from './PushLine';
import type { SharedCopies } from './SharedCopies';

/** By then a call rings no more, and an app that hears of it would ring for nobody. */
const CALL_IS_NEWS_MS = 60_000;

interface Parts {
  screen: Screen;
  place: AppPlace;
  keyValue: KeyValue;
  log: NativeLog;
  calls: CallCards;
  callEvents: CallEvents;
  people: KnownPeople;
  doNotDisturb: DoNotDisturb;
  notices: Notices;
  unread: UnreadModule;
  copies: SharedCopies;
}

/** A long text comes in parts, one after the other. Those behind the first have shorter ids than messages have. */
const isPart = (id: string): boolean => /^[0-9a-f]{16}$/.test(id);
const NEXT_PART_WITHIN_MS = 30_000;

/** What the phone does with a push by itself, and what it leaves to the app. */
export class Pushes {
  /** As the app has told it. */
  isAppActive = false;
  private activeChat: string | null = null;
  private readonly heard = new Listeners<PushMessage>();
  private waiting: { message: PushMessage; at: number }[] = [];
  private isWoken = false;
  /** Some come twice. */
  private readonly shown = new Set<string>();
  /** By sender, when their last message came. */
  private readonly lastFrom = new Map<string, number>();

  constructor(private readonly parts: Parts) {}

  /** Its messages are before the user's eyes. */
  chatShows(address: string | null): void {
    this.activeChat = address;
    if (address) this.parts.notices.forgetMessages(address);
  }

  /** Completes once nothing of the push can be lost any more. */
  async take(push: PushPayload): Promise<void> {
    const { log, screen } = this.parts;
    const { event, from_uri = '' } = push;
    log.write(`Push: ${event} from ${from_uri}, ${push['session-id'] ?? push.message_id}`);
    const isAndroid = screen.view.os === 'android';
    if (event === 'message') return isAndroid ? this.takeMessage(push) : this.takeMessageOnIos(push);
    if (!push['session-id']) return;
    if (event === 'cancel') return this.cancel(push);
    if (!from_uri || (event !== 'incoming_session' && event !== 'incoming_conference_request')) return;
    if (isAndroid) await this.ring(push);
    else await this.wakeForCall(push);
  }

  facility(run: Run, permissions: Permissions, line: PushLine): Push {
    run.over.addEventListener('abort', () => {
      this.isAppActive = false;
      this.activeChat = null;
      this.isWoken = false;
    });
    return {
      requestPermission: async () => (await permissions.request('notifications')) === 'granted',
      getToken: async () => (await line.tokens()).calls,
      onToken: (registered) => {
        const tokens = new Listeners<string>();
        void line.tokens().then(({ calls }) => tokens.tell(calls));
        return tokens.add(run, registered);
      },
      onMessage: (pushed) => {
        const subscription = this.heard.add(run, pushed);
        const news = this.waiting.filter(({ at }) => Date.now() - at < CALL_IS_NEWS_MS);
        this.waiting = [];
        queueMicrotask(() => {
          for (const { message } of news) guarded(run, pushed)(message);
        });
        return subscription;
      },
      launchMessage: async () => {
        const push = this.parts.notices.takeLaunchPush();
        return push && asMessage(push);
      },
      presentLocal: (body) => void this.parts.notices.show({ title: 'Tesmo', body }),
      wokenByPush: () => this.isWoken,
      handled: () => void (this.isWoken = false),
    };
  }

  /** Android: the phone itself decides whether it rings, also while the app runs. */
  private async ring(push: PushPayload): Promise<void> {
    const { callEvents, calls, doNotDisturb, notices } = this.parts;
    callEvents.announce(push);
    this.tellApp(push);
    const verdict = await this.judge(push);
    const { from_uri: handle = '' } = push;
    const isWanted = calls.isCalling(handle);
    if (!verdict || (verdict.refusal && !isWanted)) return;
    const { name } = verdict;
    const silencedBy = verdict.silencedBy ?? (await this.roomSilencedBy(push));
    if (silencedBy && !isWanted) return notices.showSuppressedCall(handle, name, silencedBy);
    const uuid = push['session-id']!;
    const isAnswered = this.answersByItself(push, verdict);
    const isSilent = !doNotDisturb.letsCall(handle);
    calls.ring({ uuid, handle, name, hasVideo: push['media-type'] === 'video', isSilent, push });
    if (isAnswered) calls.answerByItself(uuid);
  }

  /** iOS leaves it to the app, which starts for it, to show the call. */
  private async wakeForCall(push: PushPayload): Promise<void> {
    const { calls, place } = this.parts;
    if (!place.running) {
      this.isWoken = true;
      place.startUnseen();
    }
    this.tellApp(push);
    const verdict = await this.judge(push);
    const isWelcome = verdict && !verdict.refusal && !verdict.silencedBy;
    if (isWelcome && this.answersByItself(push, verdict)) calls.answerByItself(push['session-id']!);
  }

  /** Not during another call; and in a room, others than the chosen contact would hear the user as well. */
  private answersByItself({ event }: PushPayload, { isAutoAnswered }: Verdict): boolean {
    return isAutoAnswered && event === 'incoming_session' && !this.parts.calls.hasCall;
  }

  private async cancel(push: PushPayload): Promise<void> {
    const { callEvents, calls, place, screen } = this.parts;
    if (screen.view.os === 'android' || !place.running) calls.stopRinging(push['session-id']!);
    if (place.running) this.tellApp(push);
    else await callEvents.forget(push);
  }

  private async takeMessage(push: PushPayload): Promise<void> {
    const { keyValue, place } = this.parts;
    if (place.running) this.tellApp(push);
    if (this.continuesText(push)) return;
    const verdict = await this.judge(push);
    if (!verdict || verdict.isBlocked) return;
    if (!place.running) await keyValue.set('incomingMessage', JSON.stringify(push));
    if (!this.isAppActive) await this.countUnread(verdict.contact, push);
    const isSeen = this.isAppActive && [verdict.contact, push.from_uri].includes(this.activeChat ?? undefined);
    if (!isSeen) this.notify(push, verdict, verdict.name, verdict.silencedBy !== null);
  }

  /** The app in front shows its own notices there; for all others the phone has copies of what it needs. */
  private async takeMessageOnIos(push: PushPayload): Promise<void> {
    const { copies, place, screen } = this.parts;
    place.running?.emit('NuvraRemoteNotification', { data: push });
    if (this.continuesText(push) || screen.view.appState === 'active') return;
    const verdict = await this.judge(push);
    if (!verdict || verdict.isBlocked) return;
    const { contact, isMuted, name } = verdict; // the copies go by the contact's main address
    this.notify(push, verdict, copies.nameOf(contact) ?? name, isMuted || copies.silences(contact));
  }

  private notify(push: PushPayload, { contact }: Verdict, name: string, isSilenced: boolean): void {
    const { doNotDisturb, notices, place, screen } = this.parts;
    const { from_uri = '', message_id = '' } = push;
    if (this.shown.has(message_id)) return;
    this.shown.add(message_id);
    if (notices.showMessage(contact, name, push, isSilenced || !doNotDisturb.letsWrite(from_uri)))
      doNotDisturb.met(from_uri, name);
    if (!place.running) screen.change({ badge: screen.view.badge + 1 });
  }

  /** The user has one message to read, however many parts it has. */
  private continuesText({ from_uri = '', message_id = '' }: PushPayload): boolean {
    const now = Date.now();
    const last = this.lastFrom.get(from_uri) ?? 0;
    this.lastFrom.set(from_uri, now);
    return isPart(message_id) && now - last < NEXT_PART_WITHIN_MS;
  }

  private async countUnread(contact: string, { message_id = '' }: PushPayload): Promise<void> {
    const { unread } = this.parts;
    if (this.shown.has(message_id)) return;
    const counts = await unread.getAllUnread();
    unread.setUnreadForContact(contact, (counts[contact] ?? 0) + 1);
  }

  private judge(push: PushPayload): Promise<Verdict | null> {
    const { account, event, from_display_name = '', from_uri = '', to_uri = '' } = push;
    const { doNotDisturb, people, place, screen } = this.parts;
    return people.judge({
      account: account ?? to_uri,
      address: from_uri,
      isCall: event !== 'message',
      ownName: from_display_name,
      isAppClosed: !place.running,
      isPhoneSilent: screen.view.os === 'android' && doNotDisturb.isOn,
    });
  }

  /** Rooms stand among the contacts too, and may be muted. */
  private async roomSilencedBy(push: PushPayload): Promise<Verdict['silencedBy']> {
    if (push.event !== 'incoming_conference_request' || !push.to_uri) return null;
    const verdict = await this.judge({ ...push, from_uri: push.to_uri });
    return verdict?.isMuted ? verdict.silencedBy : null;
  }

  /** A closed Android app finds notes instead. */
  private tellApp(push: PushPayload): void {
    const { place, screen } = this.parts;
    if (!place.running && screen.view.os === 'android') return;
    if (this.heard.isHeard) this.heard.tell(asMessage(push));
    else this.waiting.push({ message: asMessage(push), at: Date.now() });
  }
}

const asMessage = (data: PushPayload): PushMessage => ({ data, notification: {} });

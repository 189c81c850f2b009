import type { CallScreen, CallScreenEvents } from '../../src/platform/callScreen';
import type { Subscription } from '../../src/platform/subscription';
import { Listeners } from '../Listeners';
import type { PushPayload } from '../../src/platform/push';
import type { Timers } from '../../src/platform/timers';
import type { CallCard, CallMedia } from '../PhoneView';
import type { Run } from '../Run';
import type { Screen } from '../Screen';
import type { AppPlace } from './AppPlace';
import type { CallEvents } from './CallEvents';
import type { CallSound } from './CallSound';
import type { DoNotDisturb } from './DoNotDisturb';

type EventName = keyof CallScreenEvents;

/** Without a word from the server, nobody waits any more. */
const RING_MS = 60_000;

interface Parts {
  screen: Screen;
  place: AppPlace;
  sound: CallSound;
  callEvents: CallEvents;
  doNotDisturb: DoNotDisturb;
  timers: Timers;
}

type Ringing = Pick<CallCard, 'uuid' | 'handle' | 'name' | 'hasVideo' | 'isSilent'> & { push?: PushPayload };

/** What was pressed reaches an app that has to start first. */
const waitForTheApp: EventName[] = ['answer', 'end', 'muted', 'startCall', 'startCallInBackground'];

/** The phone's own call screen: a card for each call, above every app, also while the app is closed. */
export class CallCards {
  private readonly screen: Screen;
  private readonly place: AppPlace;
  private readonly sound: CallSound;
  private readonly listeners = new Map<EventName, Listeners<never>>();
  /** Android: what a push has said of the call that rings. */
  private readonly pushes = new Map<string, PushPayload>();
  /** A push may come after the end of its call, or after its answer. */
  private readonly over = new Set<string>();
  private readonly answered = new Set<string>();
  private readonly answersItself = new Set<string>();
  private waiting: { event: EventName; payload: unknown }[] = [];

  constructor(private readonly parts: Parts) {
    ({ screen: this.screen, place: this.place, sound: this.sound } = parts);
  }

  facility(run: Run): CallScreen {
    const isAndroid = this.screen.view.os === 'android';
    run.over.addEventListener('abort', () => this.appLeft());
    return {
      setup: async () => true,
      setAvailable: () => undefined,
      enableConnectionService: async () => undefined,
      canHoldSeveral: () => undefined,
      setReachable: () => undefined,
      toForeground: () => this.place.moveTo('front'),

      startCall: (uuid, handle, name, _kind, hasVideo) => {
        this.put({ uuid, handle, name: name || handle, hasVideo, state: 'dialling', muted: false });
        this.later(run, () => this.tell('startCall', { callUUID: this.spelled(uuid), handle, video: hasVideo }));
        this.later(run, () => this.tellAudio(true));
      },
      displayIncoming: (uuid, handle, name, _kind, hasVideo) => {
        if (!isAndroid)
          this.ring({ uuid, handle, name, hasVideo, isSilent: !this.parts.doNotDisturb.letsCall(handle) });
      },
      updateDisplay: (uuid, name, handle, hasVideo) =>
        this.change(uuid, { name, handle, ...(hasVideo === undefined ? {} : { hasVideo }) }),
      setActive: (uuid) => {
        this.answered.add(uuid);
        this.change(uuid, { state: 'active' });
      },
      reportConnected: (uuid) => this.change(uuid, { state: 'active' }),
      reportEnded: (uuid) => this.end(uuid, false),
      endCall: (uuid) => this.endFromApp(uuid, run),
      rejectCall: (uuid) => this.endFromApp(uuid, run),
      setMuted: (uuid, muted) => this.change(uuid, { muted }),
      setRoute: () => undefined, // the card has no button for it
      on: (event, handler) => this.on(run, event, handler),
      removeAllListeners: (event) => void this.listeners.delete(event),
    };
  }

  /** For the app, and for a push that comes while the app is closed. */
  ring({ push, ...call }: Ringing): void {
    const { handle, isSilent, name, uuid } = call;
    if (this.find(uuid) || this.over.has(uuid)) return;
    const isAnswered = this.answered.has(uuid);
    this.put({ ...call, name: name || handle, state: isAnswered ? 'active' : 'ringing', muted: false });
    if (isAnswered) return;
    if (!isSilent) this.sound.ring();
    if (this.answersItself.has(uuid)) return this.answerByItself(uuid);
    if (!push) return;
    this.pushes.set(uuid, push);
    this.parts.timers.after(RING_MS, () => this.stopRinging(uuid));
  }

  get hasCall(): boolean {
    return this.screen.view.calls.some((card) => card.state !== 'ringing');
  }

  /** The user is calling them: their call is welcome, whatever the settings say. */
  isCalling(handle: string): boolean {
    return this.screen.view.calls.some((card) => card.state === 'dialling' && card.handle === handle);
  }

  /** Also of a call that is yet to ring. One that was answered goes on. */
  stopRinging(uuid: string): void {
    const card = this.find(uuid);
    if (card && card.state !== 'ringing') return;
    this.over.add(uuid);
    this.take(uuid);
  }

  /** As soon as it rings. */
  answerByItself(uuid: string): void {
    this.answersItself.add(uuid);
    if (this.find(uuid)?.state !== 'ringing') return;
    if (this.screen.view.os === 'ios') this.place.running?.emit('nuvraAutoAnswered', { callUUID: uuid });
    this.answer(uuid);
  }

  private take(uuid: string): void {
    const { calls } = this.screen.view;
    this.pushes.delete(uuid);
    if (!this.find(uuid)) return;
    this.screen.change({ calls: calls.filter((card) => card.uuid !== uuid) });
    this.ringNoLonger();
    if (!this.screen.view.calls.length) this.tellAudio(false);
  }

  /** Without a choice, with what the caller offers. */
  answer(uuid: string, media?: CallMedia): void {
    const card = this.find(uuid);
    if (card?.state !== 'ringing') return;
    this.answered.add(uuid);
    this.change(uuid, { state: 'active' });
    const push = this.pushes.get(uuid);
    const offered = card.hasVideo ? 'video' : 'audio';
    if (push) return this.parts.callEvents.accepted(push, card.name, media ?? offered, this.answersItself.has(uuid));
    // An iPhone stays locked: its card is all that is needed to talk.
    if (!this.screen.view.isLocked) this.place.bringToFront();
    else this.place.startUnseen();
    this.tell('answer', { callUUID: this.spelled(uuid) });
    this.tellAudio(true);
  }

  /** `isPressed`: by whoever holds the phone. The app knows of all other ends. */
  end(uuid: string, isPressed = true): void {
    const card = this.find(uuid);
    const push = this.pushes.get(uuid);
    this.over.add(uuid);
    if (!card) return;
    this.take(uuid);
    if (!isPressed) return;
    if (push && card.state === 'ringing') this.parts.callEvents.refused(push, card.name);
    else this.tell('end', { callUUID: this.spelled(uuid) });
  }

  mute(uuid: string, muted: boolean): void {
    this.change(uuid, { muted });
    this.tell('muted', { callUUID: this.spelled(uuid), muted });
  }

  pressKeys(uuid: string, digits: string): void {
    if (this.find(uuid)) this.tell('digits', { callUUID: this.spelled(uuid), digits });
  }

  /** As from the phone's own dialler or its list of calls. */
  dial(handle: string, video: boolean): void {
    if (this.screen.view.os === 'ios') {
      this.place.bringToFront();
      return this.tell('startCall', { handle, video });
    }
    const callUUID = crypto.randomUUID();
    this.put({ uuid: callUUID, handle, name: handle, hasVideo: video, state: 'dialling', muted: false });
    if (this.screen.view.appState === 'active') return this.tell('startCall', { callUUID, handle, video });
    this.place.bringToFront();
    this.tell('startCallInBackground', { name: handle, callUUID, handle });
  }

  private on<Name extends EventName>(
    run: Run,
    event: Name,
    handler: (payload: CallScreenEvents[Name]) => void,
  ): Subscription {
    const subscription = this.heard(event).add(run, handler);
    const given = this.waiting.filter((one) => one.event === event);
    this.waiting = this.waiting.filter((one) => one.event !== event);
    for (const { payload } of given) this.later(run, () => this.tell(event, payload as CallScreenEvents[Name]));
    return subscription;
  }

  private tell<Name extends EventName>(event: Name, payload: CallScreenEvents[Name]): void {
    const heard = this.heard(event);
    if (heard.isHeard) heard.tell(payload);
    else if (waitForTheApp.includes(event)) this.waiting.push({ event, payload });
  }

  private heard<Name extends EventName>(event: Name): Listeners<CallScreenEvents[Name]> {
    const heard = this.listeners.get(event) ?? new Listeners<never>();
    this.listeners.set(event, heard);
    return heard as unknown as Listeners<CallScreenEvents[Name]>;
  }

  /** Never inside the app's own call. */
  private later(run: Run, tell: () => void): void {
    queueMicrotask(() => {
      if (!run.over.aborted) tell();
    });
  }

  private tellAudio(isActive: boolean): void {
    if (this.screen.view.os === 'ios') this.tell(isActive ? 'audioActivated' : 'audioDeactivated', {});
  }

  private endFromApp(uuid: string, run: Run): void {
    const isShown = this.find(uuid);
    this.over.add(uuid);
    if (!isShown) return;
    this.take(uuid);
    this.later(run, () => this.tell('end', { callUUID: this.spelled(uuid) }));
  }

  /** Calls end with the app; what rings goes on. Whoever still waits for an answer that never left rings anew. */
  private appLeft(): void {
    this.answered.clear();
    this.screen.change({ calls: this.screen.view.calls.filter((card) => card.state === 'ringing') });
  }

  private spelled(uuid: string): string {
    return this.screen.view.os === 'ios' ? uuid.toUpperCase() : uuid; // as that system writes them
  }

  private find(uuid: string): CallCard | undefined {
    return this.screen.view.calls.find((card) => card.uuid === uuid);
  }

  private put(card: CallCard): void {
    const others = this.screen.view.calls.filter(({ uuid }) => uuid !== card.uuid);
    this.screen.change({ calls: [...others, card] });
  }

  private change(uuid: string, change: Partial<CallCard>): void {
    const calls = this.screen.view.calls.map((card) => (card.uuid === uuid ? { ...card, ...change } : card));
    this.screen.change({ calls });
    this.ringNoLonger();
  }

  private ringNoLonger(): void {
    if (!this.screen.view.calls.some((card) => card.state === 'ringing' && !card.isSilent)) this.sound.stopRinging();
  }
}

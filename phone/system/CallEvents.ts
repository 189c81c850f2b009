import type { KeyValue } from '../../src/platform/keyValue';
import type { CallEventModule, IncomingCallAction, IncomingCallPrep } from '../../src/platform/modules';
import type { PushPayload } from '../../src/platform/push';
import type { CallMedia } from '../PhoneView';
import type { Run } from '../Run';
import type { Screen } from '../Screen';
import type { AppPlace } from './AppPlace';

const actions = { audio: 'ACTION_ACCEPT_AUDIO', video: 'ACTION_ACCEPT_VIDEO', refused: 'ACTION_REJECT_CALL' } as const;

/** Android: a call rings before the app knows of it. What is pressed on its card reaches the app from here. */
export class CallEvents {
  private ready: Run | null = null;
  /** Pressed before the app was ready for it. */
  private pressed: IncomingCallAction | null = null;
  private announced: IncomingCallPrep[] = [];

  constructor(
    private readonly screen: Screen,
    private readonly place: AppPlace,
    private readonly keyValue: KeyValue,
  ) {}

  /** The app makes sure that the call will reach it; a closed one finds a note when it starts. */
  announce(push: PushPayload): void {
    const run = this.place.running;
    if (!run) void this.keyValue.set(noteOf(push), JSON.stringify({ data: push }));
    else if (this.isReady(run)) run.emit('IncomingCallPrep', prepOf(push));
    else this.announced.push(prepOf(push));
  }

  /** The call is over: nobody must come back to it. */
  async forget(push: PushPayload): Promise<void> {
    await this.keyValue.removeMany([noteOf(push), decisionOf(push)]);
  }

  accepted(push: PushPayload, name: string, media: CallMedia, autoAnswered = false): void {
    const { isLocked } = this.screen.view;
    if (!this.place.running) {
      void this.keyValue.set(decisionOf(push), JSON.stringify({ choice: `accept_${media}`, payload: push }));
      // Told again from its note, an invitation would ring anew.
      if (push.event === 'incoming_conference_request') void this.keyValue.remove(noteOf(push));
    }
    this.tell({
      ...prepOf(push),
      ...peopleOf(push, name),
      action: actions[media],
      phoneLocked: isLocked,
      autoAnswered,
    });
    this.place.bringAboveLock();
  }

  refused(push: PushPayload, name: string): void {
    const phoneLocked = this.screen.view.isLocked;
    if (!this.place.running) void this.keyValue.remove(noteOf(push));
    const people = peopleOf(push, name);
    this.tell({ ...prepOf(push), ...people, action: actions.refused, phoneLocked, autoAnswered: false });
    this.place.startUnseen();
  }

  module(run: Run): CallEventModule {
    return {
      markRNready: () => {
        this.ready = run;
        for (const prep of this.announced.splice(0)) run.emit('IncomingCallPrep', prep);
      },
      getLastCallEvent: async () => {
        const { pressed } = this;
        this.pressed = null;
        // The phone may have been unlocked while the app started.
        return pressed && { ...pressed, phoneLocked: this.screen.view.isLocked };
      },
    };
  }

  private tell(action: IncomingCallAction): void {
    const run = this.place.running;
    if (run && this.isReady(run)) run.emit('IncomingCallAction', action);
    else this.pressed = action;
  }

  private isReady(run: Run): boolean {
    return this.ready === run;
  }
}

const uuidOf = (push: PushPayload): string => push['session-id'] ?? '';
const noteOf = (push: PushPayload): string => `incomingCall:${uuidOf(push)}`;
const decisionOf = (push: PushPayload): string => `pendingAction:${uuidOf(push)}`;

const prepOf = (push: PushPayload): IncomingCallPrep => ({
  callUUID: uuidOf(push),
  fromUri: push.from_uri ?? '',
  event: push.event === 'incoming_conference_request' ? push.event : 'incoming_session',
});

const peopleOf = (
  push: PushPayload,
  displayName: string,
): Pick<IncomingCallAction, 'toUri' | 'displayName' | 'fromDisplayName'> => ({
  toUri: push.to_uri ?? '',
  displayName,
  fromDisplayName: push.from_display_name ?? '',
});

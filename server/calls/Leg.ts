/*
 * Turns what happens in a call into events for one device. The End methods lead to tell, which
 * adds the account and this leg's id and hands the event to one shared Dispatches. That is
 * addressed by account and device id, not by a socket. An offer and a terminated state first make
 * it forget what came before.
 */
import { type EventData, type EventName, writeEvent } from '../../src/nuvrartc/wire';
import { Dispatches } from '../connections/Dispatches';
import type { Switchboard } from '../connections/Switchboard';
import type { Disturbances } from '../controls/Disturbances';
import type { Call } from './Call';
import type { Candidates, End } from './End';

type CallEvent = Extract<EventName, 'incoming-call' | `call-${string}`>;

/** A call on one device, whichever socket that has. */
export class Leg implements End {
  private readonly dispatches: Dispatches;

  constructor(
    readonly call: Call,
    readonly account: string,
    readonly deviceId: string,
    /** What the device calls it. */
    readonly id: string,
    private readonly rooms: { switchboard: Switchboard; disturbances: Disturbances },
  ) {
    this.dispatches = new Dispatches(rooms.switchboard, { account, id: deviceId }, `call ${id}`);
  }

  catchUp(): void {
    this.dispatches.repeat();
  }

  /** Once more to a device that is back. */
  offer(call: Parameters<End['offer']>[0]): void {
    this.rooms.disturbances.passInvite(this.account, () => {
      // Asked inside the callback, when the invite passes, not when offer is called: a call that
      // no longer rings here sends nothing.
      if (!this.call.ringsAt(this)) return;
      this.dispatches.forget();
      this.tell('incoming-call', call);
    });
  }

  change(change: Parameters<End['change']>[0]): void {
    if (change.state === 'terminated') this.dispatches.forget(); // all else is void by now
    this.tell('call-state-changed', change);
  }

  update(sdp: string): void {
    this.tell('call-update', { sdp });
  }

  answerUpdate(sdp: string): void {
    this.tell('call-update-answered', { sdp });
  }

  addCandidates(candidates: Candidates): void {
    this.tell('call-candidates', { candidates });
  }

  say(message: Parameters<End['say']>[0]): void {
    this.tell('call-message', message);
  }

  private tell<Name extends CallEvent>(event: Name, data: Omit<EventData[Name], 'account' | 'call'>): void {
    // Account and call come last, so they win over fields of the same name in data.
    this.dispatches.tell(() => writeEvent(event, { ...data, account: this.account, call: this.id } as EventData[Name]));
  }
}

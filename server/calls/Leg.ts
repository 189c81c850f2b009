import { type EventData, type EventName, writeEvent } from '../../src/nuvrartc/wire';
import type { Device, Switchboard } from '../connections/Switchboard';
import type { Disturbances } from '../controls/Disturbances';
import type { Call } from './Call';
import type { Candidates, End } from './End';

type CallEvent = Extract<EventName, 'incoming-call' | `call-${string}`>;

/**
 * A call on one device. It belongs to the device and not to a socket: what the device can't hear now it hears when it
 * is back, in the same order.
 */
export class Leg implements End {
  private unheard: { number: number; frame: string }[] = [];
  private told = 0;

  constructor(
    readonly call: Call,
    readonly account: string,
    readonly deviceId: string,
    /** What the device calls it. */
    readonly id: string,
    private readonly rooms: { switchboard: Switchboard; disturbances: Disturbances },
  ) {}

  get device(): Device | undefined {
    return this.rooms.switchboard.devicesOf(this.account).find(({ id }) => id === this.deviceId);
  }

  catchUp(): void {
    for (const { frame } of this.unheard) this.device?.line.send(frame);
    this.noteWhenHeard();
  }

  /** Once more to a device that is back. */
  offer(call: Parameters<End['offer']>[0]): void {
    this.rooms.disturbances.passInvite(this.account, () => {
      if (!this.call.ringsAt(this)) return;
      this.unheard = [];
      this.tell('incoming-call', call);
    });
  }

  change(change: Parameters<End['change']>[0]): void {
    if (change.state === 'terminated') this.unheard = []; // all else is void by now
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
    const frame = writeEvent(event, { ...data, account: this.account, call: this.id } as EventData[Name]);
    this.unheard.push({ number: ++this.told, frame });
    this.device?.line.send(frame);
    this.noteWhenHeard();
  }

  private noteWhenHeard(): void {
    const heard = this.told;
    this.device?.line.whenHeard(`call ${this.id}`, () => {
      this.unheard = this.unheard.filter(({ number }) => number > heard);
    });
  }
}

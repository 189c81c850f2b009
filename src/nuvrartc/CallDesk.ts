import { Call } from './Call';
import { identityOf } from './incoming';
import { NoAnswer, type Server } from './Link';
import { offersMedia } from './sdp';
import type { Account, CallOptions } from './types';
import type { Arguments, Event, EventData, RequestKind, Results } from './wire';

export type CallRequest = Extract<RequestKind, 'account-call' | `call-${string}`>;
export type CallEvent = Extract<Event, { event: 'incoming-call' | `call-${string}` }>;

/**
 * The calls of one address on this phone. They outlive account objects and connections: their sound doesn't need the
 * server, and what they have to say waits until the address is registered again.
 */
export class CallDesk {
  readonly #account: string;
  readonly #calls = new Map<string, Call>();
  /** Ended here, while the server may still ring or connect them. */
  readonly #ended = new Set<string>();
  #server: Server | null = null;

  constructor(account: string) {
    this.#account = account;
  }

  /** What this run of the app holds, by id. */
  get held(): string[] {
    return [...this.#calls.keys()];
  }

  call(account: Account, target: string, options: CallOptions & { id?: string }): Call {
    const call = Call.outgoing(this, account, target, options);
    this.#calls.set(call.id, call);
    account.emit('outgoingCall', call);
    call._begin(options);
    return call;
  }

  /** The address is registered; the server knows these calls of ours. */
  open(server: Server, known: string[]): void {
    this.#server = server;
    for (const id of this.#ended) this.#tellEnd(id);
    for (const call of Array.from(this.#calls.values())) {
      if (call._callId && !known.includes(call.id)) call._end('408 Request Timeout');
      else call._online();
    }
  }

  /** Another connection may have taken over already. */
  shut(server: Server): void {
    if (this.#server === server) this.#server = null;
  }

  endAll(): void {
    for (const call of Array.from(this.#calls.values())) call.terminate();
  }

  received({ event, data }: CallEvent, account: Account): void {
    if (event === 'incoming-call') this.#ring(data, account);
    else this.#calls.get(data.call)?._received({ event, data } as CallEvent);
  }

  /** False while nobody could be asked. */
  ask<Kind extends CallRequest>(
    kind: Kind,
    values: Omit<Arguments[Kind], 'account'>,
    answered: (results: Results[Kind]) => void,
    failed: (error: Error) => void,
  ): boolean {
    if (!this.#server) return false;
    this.#server._ask(kind, { ...values, account: this.#account } as Arguments[Kind], answered, failed);
    return true;
  }

  /** The call is over. `isOurs`: the server has to hear of it. */
  remove(call: Call, isOurs: boolean): void {
    if (this.#calls.get(call.id) !== call) return;
    this.#calls.delete(call.id);
    if (!isOurs) return;
    this.#ended.add(call.id);
    this.#tellEnd(call.id);
  }

  #tellEnd(id: string): void {
    this.ask(
      'call-terminate',
      { call: id },
      () => this.#ended.delete(id),
      (error) => {
        if (!(error instanceof NoAnswer)) this.#ended.delete(id);
      },
    );
  }

  /** A call that still rings is offered again after each lost socket. */
  #ring(offer: EventData['incoming-call'], account: Account): void {
    if (this.#ended.has(offer.call)) return;
    const before = this.#calls.get(offer.call);
    if (before && !before._isReplaceable) return;
    before?._silence();
    const call = Call.incoming(this, account, identityOf(offer.sender), offer);
    this.#calls.set(call.id, call);
    account.emit('incomingCall', call, offersMedia(offer.sdp));
  }
}

/** By address and device. Each run of the app has its own. */
const desks = new Map<string, CallDesk>();

export function callDeskOf(account: string, deviceId: string): CallDesk {
  const key = JSON.stringify([account, deviceId]);
  const desk = desks.get(key) ?? new CallDesk(account);
  desks.set(key, desk);
  return desk;
}

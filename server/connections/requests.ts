import {
  type Arguments,
  parseRequest,
  type Request,
  type RequestKind,
  type Results,
  writeAnswer,
  writeRefusal,
} from '../../src/nuvrartc/wire';
import type { Disturbances } from '../controls/Disturbances';
import type { Guests } from '../guests/Guests';
import type { Store } from '../store/Store';
import type { Line } from './Line';
import type { Device } from './Switchboard';

/** What a client is told instead of results. */
export class Refused extends Error {}

/** For clients that have to learn to live with silence. */
export const noAnswer = Symbol('no answer');

/** Answered on any socket; all others only where their account is registered. */
const openKinds = [
  'connection-ping',
  'connection-lookup-public-key',
  'connection-remove-account',
  'account-register',
] as const satisfies RequestKind[];
type OpenKind = (typeof openKinds)[number];

/** The device that is registered on the socket, never somebody whom the frame names. */
type Asker<Kind extends RequestKind> = Kind extends OpenKind ? Line : Device;

export type Requests = {
  [Kind in RequestKind]: (
    given: Arguments[Kind],
    asker: Asker<Kind>,
    /** Takes work for after the answer, so that a client hears of its request's consequences in order. */
    afterwards: (work: () => void) => void,
  ) => Results[Kind] | typeof noAnswer;
};

export class Reception {
  constructor(
    private readonly store: Store,
    private readonly disturbances: Disturbances,
    private readonly guests: Guests,
    private readonly requests: Requests,
  ) {}

  take(frame: string, line: Line): void {
    const request = parseRequest(frame);
    if (request.kind === null) return line.send(writeRefusal(request.transaction ?? '', request.error));
    if (request.kind !== 'account-send-message') return this.serve(request, line);
    const { account: sender, content_type } = request.arguments;
    this.disturbances.passMessage('sending', { sender, content_type }, () => this.serve(request, line));
  }

  private serve({ kind, transaction, arguments: given }: Request, line: Line): void {
    try {
      this.store.atomically(() => {
        const next: (() => void)[] = [];
        const results = this.answer(kind, given, line, (work) => next.push(work));
        if (results !== noAnswer) line.send(writeAnswer(transaction, results));
        for (const work of next) work();
      });
    } catch (error) {
      if (!(error instanceof Refused)) console.error(`${kind} failed:`, error);
      line.send(writeRefusal(transaction, error instanceof Refused ? error.message : '500 Server error'));
    }
  }

  private answer<Kind extends RequestKind>(
    kind: Kind,
    given: Arguments[Kind],
    line: Line,
    afterwards: (work: () => void) => void,
  ): Results[Kind] | typeof noAnswer {
    const refusal = this.disturbances.requests.take(({ request }) => request === kind);
    if (refusal) throw new Refused(refusal.reason);
    const asker = askerOf(kind, given, line);
    if ('account' in asker && !this.guests.mayAsk(asker, kind, given)) throw new Refused('403 Not for guests');
    return this.requests[kind](given, asker, afterwards);
  }
}

function askerOf<Kind extends RequestKind>(kind: Kind, given: Arguments[Kind], line: Line): Asker<Kind> {
  if (openKinds.some((open) => open === kind)) return line as Asker<Kind>;
  const device = 'account' in given && line.devices.get(given.account);
  if (!device) throw new Refused('401 Not registered');
  return device as Asker<Kind>;
}

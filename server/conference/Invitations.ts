import { randomUUID } from 'node:crypto';
import type { Accounts } from '../accounts/Accounts';
import type { Switchboard } from '../connections/Switchboard';
import type { ClientSeat } from './Seat';
import type { VideoRoom } from './VideoRoom';

const RINGS_FOR_MS = 45_000;

interface Invitation {
  /** A new one each time: phones remember what they have refused. */
  readonly id: string;
  readonly room: VideoRoom;
  readonly invitee: string;
  readonly inviter: ClientSeat;
  readonly end: NodeJS.Timeout;
}

const outcomes = {
  180: ['progress', 'Ringing'],
  200: ['success', 'OK'],
  404: ['failed', 'Not Found'],
  408: ['failed', 'Request Timeout'],
  480: ['failed', 'Temporarily Unavailable'],
} as const;

/** Rings the phones of those whom somebody wants in a room. */
export class Invitations {
  private open: Invitation[] = [];

  constructor(
    private readonly accounts: Accounts,
    private readonly switchboard: Switchboard,
  ) {}

  invite(room: VideoRoom, inviter: ClientSeat, given: string): void {
    const invitee = plainAddress(given);
    const tell = (code: keyof typeof outcomes): void => {
      const [state, reason] = outcomes[code];
      inviter.tell('invite-status', { participant: invitee, state, code, reason });
    };
    if (room.people.some(({ person }) => person.uri === invitee)) return tell(200);
    if (this.open.some((one) => one.room === room && one.invitee === invitee)) return tell(180);
    if (!this.accounts.find(invitee)) return tell(404);

    const id = randomUUID();
    if (this.switchboard.devicesOf(invitee).length === 0) return tell(480);
    this.switchboard.tell(invitee, 'conference-invite', { id, originator: inviter.person, room: room.address });
    const end = setTimeout(() => {
      this.close((one) => one.id === id);
      tell(408);
    }, RINGS_FOR_MS);
    this.open.push({ id, room, invitee, inviter, end });
    tell(180);
  }

  /** Whoever comes has taken the invitation, whatever road led them here. */
  joined(room: VideoRoom, { person }: ClientSeat): void {
    const answered = this.close((one) => one.room === room && one.invitee === person.uri);
    const [state, reason] = outcomes[200];
    for (const { inviter, invitee } of answered) {
      inviter.tell('invite-status', { participant: invitee, state, code: 200, reason });
    }
  }

  withdraw(room: VideoRoom, given: string): void {
    this.close((one) => one.room === room && one.invitee === plainAddress(given));
  }

  withdrawAll(room: VideoRoom): void {
    this.close((one) => one.room === room);
  }

  private close(isMeant: (one: Invitation) => boolean): Invitation[] {
    const closed = this.open.filter(isMeant);
    this.open = this.open.filter((one) => !closed.includes(one));
    for (const { end } of closed) clearTimeout(end);
    return closed;
  }
}

/** Clients may write "sip:" in front and parameters behind. */
export function plainAddress(given: string): string {
  return given
    .trim()
    .replace(/^sips?:/i, '')
    .replace(/;.*$/, '')
    .toLowerCase();
}

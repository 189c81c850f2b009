import { randomUUID } from 'node:crypto';
import type { Accounts } from '../accounts/Accounts';
import type { Device, Switchboard } from '../connections/Switchboard';
import type { CalleeBehaviour } from '../controls/ServerControls';
import type { Pushes, RingPush } from '../push/Pushes';
import type { ClientSeat } from './Seat';
import type { VideoRoom } from './VideoRoom';

const RINGS_FOR_MS = 45_000;
/** Clients invite as soon as they are in. After a second of sound, a picture would have come too. */
const PACKETS_WITHOUT_PICTURE = 50;
const LOOK_EVERY_MS = 50;
const MOST_LOOKS = 100;

interface Invitation {
  /** A new one each time: phones remember what they have refused. */
  readonly id: string;
  readonly room: VideoRoom;
  readonly invitee: string;
  readonly inviter: ClientSeat;
  readonly end: NodeJS.Timeout;
}

const reasons = {
  180: 'Ringing',
  200: 'OK',
  404: 'Not Found',
  408: 'Request Timeout',
  480: 'Temporarily Unavailable',
  486: 'Busy Here',
};

interface Rooms {
  accounts: Accounts;
  switchboard: Switchboard;
  pushes: Pushes;
  /** Of people whom the server plays. */
  behaviourOf(address: string): CalleeBehaviour | null;
  /** Lets somebody in who has no phone of ours. */
  seat(room: VideoRoom, address: string): void;
}

/** Rings the phones of those whom somebody wants in a room. */
export class Invitations {
  private open: Invitation[] = [];

  constructor(private readonly rooms: Rooms) {}

  invite(room: VideoRoom, inviter: ClientSeat, given: string): void {
    const { accounts, behaviourOf, pushes, seat, switchboard } = this.rooms;
    const invitee = plainAddress(given);
    const tell = (code: keyof typeof reasons): void => report(inviter, invitee, code);
    if (room.has(invitee)) return tell(200);
    if (this.open.some((one) => one.room === room && one.invitee === invitee)) return tell(180);
    const behaviour = behaviourOf(invitee);
    if (behaviour === 'busy') return tell(486);
    if (typeof behaviour === 'object' && behaviour) return report(inviter, invitee, behaviour.code, behaviour.reason);
    if (behaviour === 'echo') {
      tell(180);
      seat(room, invitee);
      return tell(200);
    }
    if (!behaviour && !accounts.find(invitee)) return tell(404);
    if (!behaviour && !pushes.canRing(invitee) && switchboard.devicesOf(invitee).length === 0) return tell(480);
    const id = randomUUID();
    const end = setTimeout(() => {
      this.close((one) => one.id === id);
      tell(408);
    }, RINGS_FOR_MS);
    const invitation = { id, room, invitee, inviter, end };
    this.open.push(invitation);
    tell(180);
    this.ring(invitation);
  }

  /** What rings says whether there is anything to see. */
  private ring(invitation: Invitation, looks = 0): void {
    const { id, invitee, inviter, room } = invitation;
    if (!this.open.includes(invitation)) return;
    const sound = inviter.publication?.packets.audio ?? 0;
    if (!room.hasPicture && sound < PACKETS_WITHOUT_PICTURE && looks < MOST_LOOKS) {
      setTimeout(() => this.ring(invitation, looks + 1), LOOK_EVERY_MS);
      return;
    }
    this.rooms.pushes.ring(pushOf(invitation), null);
    this.rooms.switchboard.tell(invitee, 'conference-invite', { id, originator: inviter.person, room: room.address });
  }

  /** Whoever comes has taken the invitation, whatever road led them here. Their other devices stop ringing. */
  joined(room: VideoRoom, session: string, device: Device): void {
    this.rooms.pushes.decidedAt(session, device); // accepted there: the conference has the invitation's id
    const answered = this.close((one) => one.room === room && one.invitee === device.account);
    for (const { inviter, invitee } of answered) report(inviter, invitee, 200);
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
    for (const { end, id } of closed) {
      clearTimeout(end);
      this.rooms.pushes.stopRinging(id);
    }
    return closed;
  }
}

/** Also for connected devices: a phone rings by itself, whatever its app is doing. */
const pushOf = ({ id, invitee, inviter: { person }, room }: Invitation): RingPush => ({
  event: 'incoming_conference_request',
  'session-id': id,
  'media-type': room.hasPicture ? 'video' : 'audio',
  from_uri: person.uri,
  from_display_name: person.display_name,
  to_uri: room.address,
  account: invitee,
});

function report(inviter: ClientSeat, participant: string, code: number, reason?: string): void {
  const state = code < 200 ? 'progress' : code < 300 ? 'success' : 'failed';
  const known = (reasons as Record<number, string>)[code] ?? '';
  inviter.tell('invite-status', { participant, state, code, reason: reason ?? known });
}

/** Clients may write "sip:" in front and parameters behind. */
export function plainAddress(given: string): string {
  return given
    .trim()
    .replace(/^sips?:/i, '')
    .replace(/;.*$/, '')
    .toLowerCase();
}

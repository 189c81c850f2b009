import type { WireCandidate } from '../../src/nuvrartc/wire';
import type { PastCall } from '../calls/Call';
import { Refused } from '../connections/requests';
import type { Device, Switchboard } from '../connections/Switchboard';
import type { Invitations } from './Invitations';
import type { MediaRelay } from './Media';
import { ClientSeat, type Seat } from './Seat';
import { VideoRoom } from './VideoRoom';

/** Why somebody has left whom others have removed. */
export const KICKED = 'kicked';
const MOST_EARLY = 100;
const MOST_REMOVED = 100;

/** All conferences that go on now. A room lasts as long as somebody sits in it. */
export class VideoRooms {
  private readonly rooms = new Map<string, VideoRoom>();
  /** Ways to reach somebody who is still writing the offer that they belong to. */
  private readonly early = new Map<string, WireCandidate[]>();
  /** Removed by others. Who was away hears of it once back, and doesn't take the room for lost and come again. */
  private removed: ClientSeat[] = [];

  constructor(
    private readonly relay: MediaRelay,
    private readonly switchboard: Switchboard,
    readonly invitations: Invitations,
    /** Each stay in a room comes by here once, unless the server goes down with it. */
    private readonly ended: (stay: PastCall) => void,
  ) {
    switchboard.whenGone((device) => this.gone(device));
  }

  find(address: string): VideoRoom | null {
    return this.rooms.get(address) ?? null;
  }

  open(address: string): VideoRoom {
    const room = this.rooms.get(address) ?? new VideoRoom(address, this.relay);
    this.rooms.set(address, room);
    return room;
  }

  join(session: string, device: Device, address: string): { room: VideoRoom; seat: ClientSeat } | null {
    const taken = this.seats().find(({ seat }) => seat.session === session);
    if (taken?.seat.belongsTo(device)) return null; // asked again, because the answer was lost
    if (taken) throw new Refused('409 Conflict');
    return { room: this.open(address), seat: new ClientSeat(session, device, this.switchboard) };
  }

  /** `id`: the conference's, or one of its feeds'. */
  addCandidates(id: string, candidates: WireCandidate[], device: Device): void {
    const seat = this.seats().find((one) => one.seat.names(id) && one.seat.belongsTo(device))?.seat;
    const key = `${device.account} ${device.id} ${id}`;
    if (!seat) {
      this.early.set(key, [...(this.early.get(key) ?? []), ...candidates].slice(0, MOST_EARLY));
      return;
    }
    const all = [...(this.early.get(key) ?? []), ...candidates];
    this.early.delete(key);
    seat.work(id, async () => {
      for (const candidate of all) if (candidate.candidate) await seat.linkOf(id)?.addCandidate(candidate);
    });
  }

  /** `id`: the conference's, or one of its feeds'. Nobody speaks from somebody else's seat. */
  seatOf(id: string, device: Device): { room: VideoRoom; seat: ClientSeat } {
    const found = this.seats().find(({ seat }) => seat.names(id) && seat.belongsTo(device));
    if (!found) throw new Refused('404 Not in this conference');
    return found;
  }

  /** Whose right to share files the conference id is. */
  seatIn(address: string, session: string): { room: VideoRoom; seat: ClientSeat } | null {
    return this.seats().find(({ room, seat }) => room.address === address && seat.session === session) ?? null;
  }

  leave(room: VideoRoom, seat: Seat, reason: string): void {
    if (seat instanceof ClientSeat) {
      if (reason === KICKED) this.removed = [...this.removed, seat].slice(-MOST_REMOVED);
      this.ended(stayOf(seat, room.address));
    }
    room.leave(seat, reason);
    if (room.clients.length === 0) this.end(room);
  }

  /** `conferences`: those that the client still knows of. The others are over. */
  back(device: Device, conferences: string[]): void {
    for (const seat of this.removed) if (seat.belongsTo(device)) seat.resume();
    this.removed = this.removed.filter((seat) => !seat.belongsTo(device));
    for (const { room, seat } of this.seatsOf(device)) {
      if (!conferences.includes(seat.session)) this.leave(room, seat, '408 Request Timeout');
      else seat.resume();
    }
  }

  signedOut(device: Device): void {
    for (const { room, seat } of this.seatsOf(device)) this.leave(room, seat, '200 OK');
  }

  endAll(): void {
    for (const room of this.rooms.values()) this.end(room);
  }

  private gone(device: Device): void {
    for (const key of this.early.keys()) if (key.startsWith(`${device.account} ${device.id} `)) this.early.delete(key);
    for (const { room, seat } of this.seatsOf(device)) this.leave(room, seat, '408 Request Timeout');
  }

  private end(room: VideoRoom): void {
    this.rooms.delete(room.address);
    this.invitations.withdrawAll(room);
    room.end();
  }

  private seats(): { room: VideoRoom; seat: ClientSeat }[] {
    return [...this.rooms.values()].flatMap((room) => room.clients.map((seat) => ({ room, seat })));
  }

  private seatsOf(device: Device): { room: VideoRoom; seat: ClientSeat }[] {
    return this.seats().filter(({ seat }) => seat.belongsTo(device));
  }
}

/** As if the room had been called, and had answered at once. */
function stayOf({ person, publication, session, since }: ClientSeat, room: string): PastCall {
  return {
    callId: session,
    caller: person,
    placedBy: person.uri,
    callee: room,
    dialled: room,
    hasVideo: (publication?.packets.video ?? 0) > 0,
    startedAt: since,
    answeredAt: publication ? since : null,
    endedAt: Date.now(),
  };
}

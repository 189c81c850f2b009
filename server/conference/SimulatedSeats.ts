import { randomUUID } from 'node:crypto';
import type { RadioPttStatus, WirePerson } from '../../src/nuvrartc/wire';
import type { Publication } from './Media';
import type { ClientSeat, Seat } from './Seat';
import type { VideoRoom } from './VideoRoom';
import { KICKED, type VideoRooms } from './VideoRooms';

/** A radio needs a moment from the pressed key to the air. */
const KEYING_MS = 200;

export interface SimulatedPerson {
  uri: string;
  displayName: string;
  /** "sip", the default: somebody at a telephone, whose sound comes with the bridge. "webrtc" has sound of their own. */
  type?: 'sip' | 'webrtc';
  muted?: boolean;
  /** They speak through a radio, which has to be keyed. */
  radio?: boolean;
  /** 0 to 127. */
  level?: number;
}

interface SimulatedSeat extends Seat {
  muted?: boolean;
  radio?: RadioPttStatus | null;
  level?: number;
}

/** People whom nobody plays: they only sit in the room, and hum. */
export class SimulatedSeats {
  constructor(
    private readonly rooms: VideoRooms,
    private readonly hum: () => Promise<Publication>,
  ) {}

  async seat(address: string, { uri, displayName, type = 'sip', muted, radio, level }: SimulatedPerson): Promise<void> {
    const room = this.rooms.open(address);
    const person = { uri, display_name: displayName };
    if (type === 'webrtc') return room.seat(await this.humming(person));
    const seat: SimulatedSeat = { id: randomUUID(), person, type, muted, level, publication: null };
    if (radio) seat.radio = { state: 'idle' };
    room.seat(seat);
    await this.tendBridge(room);
  }

  change(room: VideoRoom, seat: SimulatedSeat, change: Pick<SimulatedSeat, 'muted' | 'radio' | 'level'>): void {
    Object.assign(seat, change);
    room.changed(seat);
  }

  changeOf(address: string, uri: string, change: Pick<SimulatedPerson, 'muted' | 'level'>): void {
    const { room, seat } = this.find(address, uri);
    this.change(room, seat, change);
  }

  async leave(address: string, uri: string): Promise<void> {
    const { room, seat } = this.find(address, uri);
    this.rooms.leave(room, seat, KICKED);
    await this.tendBridge(room);
  }

  /** Keys somebody's radio, or lets go of it. */
  key(room: VideoRoom, command: string, by: ClientSeat): void {
    const { action, endpoint } = parseCommand(command);
    const seat = room.find(endpoint) as SimulatedSeat | null;
    if (!seat?.radio) return;
    if (action === 'release') return this.change(room, seat, { radio: { state: 'idle' } });
    this.change(room, seat, { radio: { state: 'keying', by: by.person.uri } });
    setTimeout(() => {
      if (seat.radio?.state === 'keying') {
        this.change(room, seat, { radio: { state: 'transmitting', by: by.person.uri } });
      }
    }, KEYING_MS);
  }

  private find(address: string, uri: string): { room: VideoRoom; seat: Seat } {
    const room = this.rooms.find(address);
    const seat = room?.people.find(({ person }) => person.uri === uri);
    if (!room || !seat) throw new Error(`${uri} does not sit in ${address}`);
    return { room, seat };
  }

  /** Carries the sound of those at telephones, as long as there are any. */
  async tendBridge(room: VideoRoom): Promise<void> {
    const bridge = room.people.find(({ type }) => type === 'bridge');
    const isNeeded = room.people.some(({ type }) => type === 'sip');
    if (bridge && !isNeeded) this.rooms.leave(room, bridge, KICKED);
    if (!bridge && isNeeded) {
      const [, domain] = room.address.split('@');
      const seat = await this.humming({ uri: `bridge@${domain}`, display_name: 'Telephone bridge' });
      room.seat({ ...seat, type: 'bridge' });
    }
  }

  private async humming(person: WirePerson): Promise<Seat> {
    return { id: randomUUID(), person, publication: await this.hum() };
  }
}

function parseCommand(content: string): { action?: unknown; endpoint: string } {
  try {
    const { action, endpoint } = JSON.parse(content) as { action?: unknown; endpoint?: unknown };
    return { action, endpoint: String(endpoint) };
  } catch {
    return { endpoint: '' };
  }
}

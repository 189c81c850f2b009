import { randomUUID } from 'node:crypto';
import type { Arguments, RoomEventName, SharedFileRecord } from '../../src/nuvrartc/wire';
import type { MediaRelay } from './Media';
import { ClientSeat, type News, recordOf, type Seat } from './Seat';

/** A file of the room, with the conference id and the seat of who shared it. */
type RoomFile = SharedFileRecord & { sharer: string };

/** A conference: who is there, what they say, and who hears it. */
export class VideoRoom {
  private readonly began = Date.now();
  private readonly seats = new Map<string, Seat>();
  private readonly files: RoomFile[] = [];
  private readonly messages = new Set<string>();
  private readonly leftovers: (() => void)[] = [];
  private hands: string[] = [];
  private speakers: string[] = [];

  constructor(
    readonly address: string,
    private readonly relay: MediaRelay,
  ) {}

  get clients(): ClientSeat[] {
    return [...this.seats.values()].filter((seat) => seat instanceof ClientSeat);
  }

  /** Everybody whom the others know of. */
  get people(): Seat[] {
    return [...this.seats.values()].filter((seat) => !(seat instanceof ClientSeat) || seat.publication);
  }

  /** Whoever has lost the line may have been killed with the app, and can be called back in. */
  has(address: string): boolean {
    return this.people.some((seat) => seat.person.uri === address && !(seat instanceof ClientSeat && seat.isAway));
  }

  /** Rooms are for pictures too, but often nobody shows any. */
  get hasPicture(): boolean {
    return this.people.some(({ publication }) => (publication?.packets.video ?? 0) > 0);
  }

  find(id: string): Seat | null {
    return this.seats.get(id) ?? null;
  }

  /** Whom a client means, who calls itself by its conference id. */
  named(id: string, by: ClientSeat): Seat | null {
    return id === by.session ? by : this.find(id);
  }

  /** `refuse`: nobody can read the offer. */
  join(seat: ClientSeat, offer: string, media: { audio: boolean; video: boolean }, refuse: () => void): void {
    this.seats.set(seat.id, seat);
    seat.tell('session-state', { state: 'progress' });
    seat.work(seat.session, async () => {
      const publication = await this.relay
        .publish(offer, () => seat.tell('session-state', { state: 'established' }))
        .catch(() => null);
      if (!publication) return refuse();
      if (!this.seats.has(seat.id)) return publication.close();
      // First, because a client greets only those who come after it has been accepted.
      seat.tell('initial-publishers', { publishers: this.people.map(recordOf) });
      seat.publication = publication;
      const duration = Math.floor((Date.now() - this.began) / 1000);
      seat.tell('session-state', { state: 'accepted', sdp: publication.answer, ...media, duration });
      this.describeTo(seat);
      this.greet(seat);
      this.tellOthers(seat, 'publishers-joined', { publishers: [recordOf(seat)] });
    });
  }

  private greet(seat: ClientSeat): void {
    seat.tell('message', {
      message_id: randomUUID(),
      content: 'Welcome!',
      content_type: 'text/plain',
      sender: { uri: this.address, display_name: '' },
      timestamp: new Date().toISOString(),
      type: 'normal',
    });
  }

  /** Somebody without a client of ours. */
  seat(seat: Seat): void {
    this.seats.set(seat.id, seat);
    this.tellOthers(seat, 'publishers-joined', { publishers: [recordOf(seat)] });
    for (const other of this.audience) this.tellLevels(other);
  }

  leave(seat: Seat, reason: string): void {
    if (!this.seats.delete(seat.id)) return;
    const wasKnown = !(seat instanceof ClientSeat) || seat.publication !== null;
    if (seat instanceof ClientSeat) {
      seat.close();
      seat.tell('session-state', { state: 'terminated', reason });
    } else seat.publication?.close();
    for (const other of this.clients) other.detachFrom(seat.id);
    if (!wasKnown) return;
    this.tellOthers(seat, 'publishers-left', { publishers: [seat.id] });
    if (this.hands.includes(seat.id)) this.toggleHand(seat.id);
    if (this.speakers.includes(seat.id)) {
      this.speakers = this.speakers.filter((id) => id !== seat.id);
      this.tellSpeakers('videoroom');
    }
  }

  changed(seat: Seat): void {
    this.tellOthers(seat, 'publisher-updated', { publisher: seat.id, muted: seat.muted, radio_ptt: seat.radio });
    for (const other of this.audience) this.tellLevels(other);
  }

  whenOver(tidyUp: () => void): void {
    this.leftovers.push(tidyUp);
  }

  end(): void {
    for (const seat of this.seats.values()) this.leave(seat, '200 OK');
    for (const tidyUp of this.leftovers) tidyUp();
  }

  choose(speakers: string[], by: ClientSeat): void {
    this.speakers = speakers.flatMap((id) => this.named(id, by)?.id ?? []);
    this.tellSpeakers(by.id);
  }

  toggleHand(id: string): void {
    const isUp = this.hands.includes(id);
    this.hands = isUp ? this.hands.filter((one) => one !== id) : [...this.hands, id];
    for (const seat of this.audience) seat.tell('raised-hands', { raised_hands: idsFor(seat, this.hands) });
  }

  say({ message_id, content, content_type }: Arguments['videoroom-message'], by: ClientSeat): void {
    if (!this.messages.has(message_id)) {
      const timestamp = new Date().toISOString();
      this.messages.add(message_id);
      this.tellOthers(by, 'message', {
        message_id,
        content,
        content_type,
        sender: by.person,
        timestamp,
        type: 'normal',
      });
    }
    by.tell('message-delivery', { message_id, delivered: true });
  }

  muteAll(by: ClientSeat): void {
    for (const seat of this.audience) seat.tell('mute-audio', { originator: idFor(seat, by.id) });
  }

  share(file: Pick<RoomFile, 'filename' | 'filesize'>, by: ClientSeat): void {
    const shared = { ...file, uploader: by.person, session: by.session, sharer: by.id };
    this.files.push(shared);
    for (const seat of this.audience) this.tellFiles(seat, [shared]);
  }

  tellOthers<Name extends RoomEventName>(seat: Seat, event: Name, news: News<Name>): void {
    for (const other of this.audience) if (other !== seat) other.tell(event, news);
  }

  private get audience(): ClientSeat[] {
    return this.clients.filter((seat) => seat.publication);
  }

  private describeTo(seat: ClientSeat): void {
    this.tellLevels(seat);
    if (this.files.length > 0) this.tellFiles(seat, this.files);
    if (this.hands.length > 0) seat.tell('raised-hands', { raised_hands: [...this.hands] });
    if (this.speakers.length > 0) {
      seat.tell('configure', { originator: 'videoroom', active_participants: [...this.speakers] });
    }
  }

  private tellLevels(seat: ClientSeat): void {
    const levels = this.people.flatMap(({ id, level }) =>
      level === undefined ? [] : { participant_id: id, rx: level },
    );
    if (levels.length > 0) seat.tell('conference-audio-levels', { levels });
  }

  private tellSpeakers(originator: string): void {
    for (const seat of this.audience) {
      const active_participants = idsFor(seat, this.speakers);
      seat.tell('configure', { originator: idFor(seat, originator), active_participants });
    }
  }

  /** A conference id is the right to upload in its owner's name, so the others never learn it. */
  private tellFiles(seat: ClientSeat, files: RoomFile[]): void {
    const { uri } = seat.person;
    seat.tell('file-sharing', {
      files: files.map(({ sharer, ...file }) => ({
        ...file,
        session: file.uploader.uri === uri ? file.session : sharer,
      })),
    });
  }
}

/** Clients know themselves by their conference id. */
const idFor = (receiver: ClientSeat, id: string): string => (id === receiver.id ? receiver.session : id);
const idsFor = (receiver: ClientSeat, ids: string[]): string[] => ids.map((id) => idFor(receiver, id));

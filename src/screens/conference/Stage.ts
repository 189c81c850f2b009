import { isBridge } from '../../conference/visit/roomPeople';
import type { RoomVisit } from '../../conference/visit/RoomVisit';
import { Belongings } from '../../foundation/belongings';
import type { ConferenceCall, Participant, RoomPerson, StatsRecord } from '../../nuvrartc/types';
import { AudioLevels } from './AudioLevels';
import { MediaFigures } from './MediaFigures';
import { People } from './People';
import { rosterLines } from './rosterLog';
import { VideoMatrix } from './VideoMatrix';

/** Until then, a line may still be on its way up. */
const SILENT_AFTER_MS = 10_000;

/** Who is in the room, who is seen, and how well: for as long as somebody looks. */
export class Stage {
  readonly people: People;
  readonly matrix: VideoMatrix;
  readonly figures: MediaFigures;
  readonly levels: AudioLevels;
  /** Whom the room has chosen to be seen. */
  pinned: readonly RoomPerson[];
  /** As the user likes the pictures: whole or filling their tiles, the own one over the others' or among them. */
  fit: 'cover' | 'contain' = 'cover';
  floats = false;
  /** Bridges are listed, too. */
  showsBridge = false;
  /** From whom nothing comes at all. */
  silent: ReadonlySet<string> = new Set();
  private readonly owned = new Belongings();
  private readonly listeners = new Set<() => void>();

  constructor(
    private readonly call: ConferenceCall,
    private readonly visit: RoomVisit,
  ) {
    const { owned } = this;
    this.pinned = call.activeParticipants;
    this.matrix = new VideoMatrix(owned, {
      isPinned: (id) => this.pinned.some((one) => one.id === id),
      changed: this.tellChanged,
    });
    this.figures = new MediaFigures({
      isReceived: (id) => visit.pictures.includes({ id }),
      changed: (stopped, moving) => this.picturesChanged(stopped, moving),
    });
    this.people = new People(call, owned, this.tellChanged);
    this.levels = new AudioLevels(() => this.connections(), owned);
    this.followMatrix();
    this.followRoom();
    this.followFigures();
    this.followView();
    this.log('start');
  }

  readonly watch = (changed: () => void): (() => void) => {
    this.listeners.add(changed);
    return () => this.listeners.delete(changed);
  };

  end(): void {
    this.owned.release();
  }

  /** Whom the room has chosen, as far as they are still there. */
  get speakers(): RoomPerson[] {
    return this.pinned.filter(({ id }) => id === this.call.id || this.people.find(id) !== null);
  }

  /** Everybody else who can be seen or heard, without the bridges that carry telephones. */
  get others(): readonly Participant[] {
    return this.people.list.filter((one) => !isBridge(one));
  }

  /** Those with a camera, also while it is off. */
  get filmed(): readonly Participant[] {
    return this.others.filter(({ streams: [stream] }) => (stream?.getVideoTracks().length ?? 0) > 0);
  }

  toggleFit(): void {
    this.fit = this.fit === 'cover' ? 'contain' : 'cover';
    this.tellChanged();
  }

  toggleFloats(): void {
    this.floats = !this.floats;
    this.tellChanged();
  }

  toggleBridge(): void {
    this.showsBridge = !this.showsBridge;
    this.tellChanged();
  }

  /** Nobody: all are alike. */
  pin(speakers: readonly RoomPerson[]): void {
    this.pinned = speakers;
    this.call.configureRoom(speakers.map(({ publisherId }) => publisherId));
    this.tellChanged();
  }

  log(reason: string): void {
    for (const line of rosterLines(reason, { call: this.call, stage: this, visit: this.visit })) console.log(line);
  }

  private readonly tellChanged = (): void => {
    for (const listener of this.listeners) listener();
  };

  private followMatrix(): void {
    const { matrix, people } = this;
    const seated = new Map<Participant, () => void>();
    const seat = (participant: Participant): void => {
      const admit = (): void => matrix.admit(participant.id, 'streamAdded');
      participant.on('streamAdded', admit);
      seated.set(participant, () => participant.off('streamAdded', admit));
    };
    for (const participant of this.others) {
      matrix.admit(participant.id, 'seed');
      seat(participant);
    }
    const joined = (participant: Participant): void => {
      if (!people.find(participant.id)) return;
      if (!isBridge(participant)) {
        matrix.awaitArrival(participant.id);
        seat(participant);
      }
      this.log('participant joined');
    };
    const left = (participant: Participant): void => {
      seated.get(participant)?.();
      seated.delete(participant);
      matrix.remove(participant.id, 'participant-left');
      this.figures.forget(participant.id);
      this.log('participant left');
    };
    this.call.on('participantJoined', joined).on('participantLeft', left);
    this.owned.add(() => {
      this.call.off('participantJoined', joined).off('participantLeft', left);
      for (const leave of seated.values()) leave();
    });
  }

  private followView(): void {
    let { view } = this.visit;
    const changed = (): void => {
      if (view === this.visit.view) return;
      view = this.visit.view;
      this.log(`view → ${view}`);
    };
    this.owned.add(this.visit.watch(changed));
  }

  private followRoom(): void {
    const configured = ({ activeParticipants }: { activeParticipants: RoomPerson[] }): void => {
      this.pinned = activeParticipants;
      this.tellChanged();
    };
    this.call.on('roomConfigured', configured).on('raisedHands', this.tellChanged);
    this.owned.add(() => this.call.off('roomConfigured', configured).off('raisedHands', this.tellChanged));
  }

  private followFigures(): void {
    const { call, figures } = this;
    const read = ({ data, peerId }: StatsRecord): void => {
      if (peerId === call.id) return figures.read(peerId, data, true);
      if (!this.people.find(peerId)) return;
      figures.read(peerId, data, false);
      if (data.video.inbound.some(({ bytesReceived = 0 }) => bytesReceived > 0)) this.visit.somebodyIsSeen();
    };
    call.statistics.on('stats', read);
    this.owned.add(() => call.statistics.off('stats', read));
    this.owned.every(1000, () => {
      figures.findStalled();
      this.findSilent();
    });
  }

  private findSilent(): void {
    const latest = Date.now() - SILENT_AFTER_MS;
    const silent = this.people.list
      .map(({ id }) => id)
      .filter((id) => this.figures.lines.get(id)?.loss === 100 && (this.visit.joinedAt.get(id) ?? latest) <= latest);
    if (silent.length === this.silent.size && silent.every((id) => this.silent.has(id))) return;
    this.silent = new Set(silent);
    this.tellChanged();
  }

  private picturesChanged(stopped: readonly string[], moving: readonly string[]): void {
    this.log('stalled set changed');
    for (const id of stopped) {
      this.matrix.pictureStopped(id);
      this.visit.pictures.askAgain(id);
    }
    for (const id of moving) this.matrix.pictureMoves(id);
    this.tellChanged();
  }

  private *connections(): Generator<[string, RTCPeerConnection, 'own' | 'other']> {
    if (this.call._pc) yield [this.call.id, this.call._pc, 'own'];
    for (const { _pc, id } of this.people.list) if (_pc) yield [id, _pc, 'other'];
  }
}

import { restBehindOthers } from '../../calls/camera';
import { Belongings } from '../../foundation/belongings';
import type { ConferenceCall } from '../../nuvrartc/types';
import { followArrivals } from './arrivals';
import { Invitees } from './Invitees';
import { RoomFiles } from './RoomFiles';
import { obeyMuteRequests } from './microphoneRequests';
import { lowerLastHand } from './raisedHands';
import { ReceivedPictures } from './ReceivedPictures';
import { RoomChat } from './RoomChat';
import type { VisitHost } from './VisitHost';

export type RoomView = 'chat' | 'audio' | 'video';

/** "atStart": an invitation with video was accepted. "forOthers": somebody else shows themselves, or the user wants to see them. */
export type CameraQuestion = 'atStart' | 'forOthers';

/** Each time, the others see it for five seconds. */
const TELL_OF_WRITING_EVERY_MS = 4000;

export interface VisitStart {
  /** Joined to see and be seen. */
  video: boolean;
  asksForCamera: boolean;
  /** The room calls them as soon as the user is there. */
  invited: readonly string[];
}

/**
 * The user's stay in a room, also while they look at something else or the room is entered again: what is said, who comes,
 * and how the user wants to be seen and heard. Screens draw it.
 */
export class RoomVisit {
  readonly chat: RoomChat;
  readonly invitees: Invitees;
  readonly files: RoomFiles;
  /** By participant id, milliseconds since 1970. */
  readonly joinedAt = new Map<string, number>();
  view: RoomView;
  showsMyself: boolean;
  /** How many seconds the conference had lasted when the user came. */
  ageAtJoin = 0;
  question: CameraQuestion | null = null;
  /** Since the user was muted: one reminder is enough. */
  isAskedToSpeak = false;
  /** What the user has begun to write. It waits while they look at something else. */
  draft = '';
  /** "later": not now, but asking once more is welcome. */
  cameraAnswer: 'none' | 'later' | 'given';

  /** Behind the home screen, none. */
  readonly pictures = new ReceivedPictures();

  /** What ends with the conference. */
  owned = new Belongings();
  private readonly listeners = new Set<() => void>();
  private toldOfWritingAt = 0;

  constructor(
    public conference: ConferenceCall,
    readonly host: VisitHost,
    { asksForCamera, invited, video }: VisitStart,
  ) {
    this.chat = new RoomChat(this.room, host, () => this.tellChanged());
    this.invitees = new Invitees(this);
    this.files = new RoomFiles(this);
    this.view = video ? 'video' : 'audio';
    this.showsMyself = this.wantsCamera;
    this.cameraAnswer = video ? 'given' : 'none';
    this.follow(conference);
    if (asksForCamera && !video && this.camera) this.ask('atStart');
    for (const address of invited) this.invitees.ring(address);
    void this.chat.load();
  }

  get room(): string {
    return this.conference.remoteIdentity.uri.toLowerCase();
  }

  /** Only the user decides. */
  get wantsCamera(): boolean {
    return this.conference.gate.lets.video;
  }

  /** Null where the phone has none, or the user forbids it. */
  get camera(): MediaStreamTrack | null {
    const tracks = this.conference.getLocalStreams()[0]?.getVideoTracks() ?? [];
    return tracks.find(({ readyState }) => readyState === 'live') ?? null;
  }

  /** Answers a way to stop. */
  watch(changed: () => void): () => void {
    this.listeners.add(changed);
    return () => this.listeners.delete(changed);
  }

  tellChanged(): void {
    for (const listener of this.listeners) listener();
  }

  /** The room was lost, and entered again: all goes on there. */
  moveTo(conference: ConferenceCall): void {
    this.owned.release();
    this.owned = new Belongings();
    this.conference = conference;
    this.joinedAt.clear();
    this.ageAtJoin = 0; // the room tells it anew
    this.follow(conference);
    this.tellChanged();
  }

  /** Whoever wants to see others is asked once whether they want to be seen. */
  lookAt(view: RoomView): void {
    if (view === 'video' && !this.wantsCamera && this.cameraAnswer !== 'given' && this.camera) this.ask('forOthers');
    else {
      // Between list and chat, a mirror that was in the way stays closed.
      const comesOrGoes = (view === 'video') !== (this.view === 'video');
      this.view = view;
      if (view === 'video') this.question = null;
      if (this.wantsCamera && comesOrGoes) this.showsMyself = true;
      this.tellChanged();
    }
  }

  /** The others learn that something is coming. */
  write(draft: string): void {
    const isWriting = draft.length > this.draft.length;
    this.draft = draft;
    if (!isWriting || Date.now() - this.toldOfWritingAt < TELL_OF_WRITING_EVERY_MS) return;
    this.toldOfWritingAt = Date.now();
    this.conference.sendComposing('active');
  }

  setShowsMyself(shows: boolean): void {
    this.showsMyself = shows;
    this.tellChanged();
  }

  /** By the user's own hand. */
  wantCamera(wants: boolean): void {
    this.conference.gate.let({ video: wants });
    this.showsMyself ||= wants;
    this.cameraAnswer = 'given';
    this.question = null;
    this.tellChanged();
  }

  /** Whoever sits at the list of people may not know that there is something to see. */
  somebodyIsSeen(): void {
    if (this.view === 'audio' && this.cameraAnswer === 'none' && !this.question && this.camera) this.ask('forOthers');
  }

  startCamera(): void {
    this.wantCamera(true);
    this.lookAt('video');
  }

  /** Whoever wants only to hear is asked once more when they want to see. */
  stayUnseen(): void {
    const wasAtStart = this.question === 'atStart';
    this.wantCamera(false);
    if (wasAtStart) this.cameraAnswer = 'later';
    else this.lookAt('video');
  }

  /** After the camera was opened anew, too. */
  followCamera(): void {
    this.camera?.addEventListener('configurationchange', this.cameraTurned); // the same listener counts once
  }

  /** To the phone's other side: that picture is not mirrored. */
  private readonly cameraTurned = (): void => this.tellChanged();

  private ask(question: CameraQuestion): void {
    this.question = question;
    this.cameraAnswer = 'later';
    this.tellChanged();
  }

  private follow(conference: ConferenceCall): void {
    const { chat, owned } = this;
    const message = chat.hear.bind(chat);
    const aged = (seconds: number): void => {
      if (seconds > 0) this.ageAtJoin ||= seconds;
      this.tellChanged();
    };
    const changed = (_before: unknown, state: string): void => {
      if (state === 'terminated') return this.owned.release();
      this.followCamera();
      this.tellChanged();
    };
    conference.on('message', message).on('conferenceDuration', aged).on('stateChanged', changed);
    owned.add(() => conference.off('message', message).off('conferenceDuration', aged).off('stateChanged', changed));
    restBehindOthers(conference, owned);
    this.pictures.follow(conference, owned);
    followArrivals(this, conference, owned);
    this.invitees.follow(conference, owned);
    obeyMuteRequests(this, conference, owned);
    this.files.follow(conference, owned);
    lowerLastHand(conference, owned);
  }
}

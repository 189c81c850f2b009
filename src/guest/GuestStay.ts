import { Belongings } from '../foundation/belongings';
import type { Account, ConferenceCall, Participant } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { enterAsGuest, watchMedia, watchMicrophone } from './enterAsGuest';
import { mediaTrouble } from './mediaTrouble';

export type Stay =
  | { phase: 'outside' | 'entering' }
  | {
      phase: 'inside';
      own: MediaStream;
      others: readonly Participant[];
      isHeard: boolean;
      /** Null without a camera. */
      isSeen: boolean | null;
    }
  | { phase: 'over'; why: string };

/** Somebody without an account in one room. All that it opens ends with it. */
export class GuestStay {
  private readonly owned = new Belongings();
  private media: MediaStream | null = null;
  private conference: ConferenceCall | null = null;

  constructor(
    private readonly room: string,
    private readonly changed: (stay: Stay) => void,
  ) {}

  async enter(name: string): Promise<void> {
    this.changed({ phase: 'entering' });
    this.owned.add(phone.events.on('pageLeft', () => this.leave()));
    let media: MediaStream;
    try {
      media = await this.openMedia();
    } catch (error) {
      return this.end(mediaTrouble(error as Error, 'join'));
    }
    if (!this.owned.lasts) return;
    await enterAsGuest(this.room, name, this.owned, {
      entered: (account) => this.join(account, media),
      failed: (why) => this.end(whyFor(why)),
    });
  }

  leave(): void {
    this.end('You have left the room.');
  }

  turn(kind: 'audio' | 'video', isOn: boolean): void {
    this.conference?.gate.let({ [kind]: isOn });
    this.show();
  }

  /** Who has no camera, or wants none, is heard. */
  private async openMedia(): Promise<MediaStream> {
    const { webrtc } = phone;
    const media = await webrtc!
      .getUserMedia({ audio: true, video: { width: 640, height: 480 } })
      .catch(() => webrtc!.getUserMedia({ audio: true }));
    this.owned.add(() => {
      for (const track of media.getTracks()) track.stop();
    });
    this.media = media;
    return media;
  }

  private join(account: Account, localStream: MediaStream): void {
    const conference = account.joinConference(this.room, {
      localStream,
      lets: { audio: true, video: true },
      audio: true,
      video: true,
    });
    if (!conference) return this.end(whyFor(''));
    this.conference = conference;
    this.owned.add(() => conference.terminate());
    watchMedia(conference, (why) => this.end(why));
    watchMicrophone(conference, localStream, this.owned, (error) => this.end(mediaTrouble(error, 'join')));
    const meet = (participant: Participant): void => {
      if (participant.type === 'sip') return; // the bridge brings their sound
      participant.on('stateChanged', this.show).on('streamAdded', this.show);
      participant.attach();
    };
    conference.on('participantJoined', meet);
    conference.on('participantLeft', (participant) => {
      participant.detach(true);
      this.show();
    });
    conference.on('stateChanged', (_before, state, { reason = '' }) => {
      if (state === 'accepted') conference.participants.forEach(meet);
      if (state === 'established') this.show();
      if (state === 'terminated') this.end(whyFor(reason));
    });
    conference.on('muteAudio', () => this.turn('audio', false));
    conference.on('muteRequest', ({ muted }) => {
      if (muted) this.turn('audio', false); // nobody opens somebody else's microphone
    });
  }

  private readonly show = (): void => {
    if (this.conference?.state !== 'established' || !this.media || !this.owned.lasts) return;
    const others = this.conference.participants.filter(({ type }) => type !== 'sip' && type !== 'bridge');
    const { audio, video } = this.conference.gate.lets;
    const isSeen = this.media.getVideoTracks().length > 0 ? video : null;
    this.changed({ phase: 'inside', own: this.media, others, isHeard: audio, isSeen });
  };

  private end(why: string): void {
    if (!this.owned.lasts) return;
    this.owned.release();
    this.changed({ phase: 'over', why });
  }
}

const whyFor = (reason: string): string => {
  if (reason.startsWith('404')) return 'There is no such room.';
  if (reason === 'kicked') return 'Somebody in the room has removed you.';
  return reason && !reason.startsWith('200') ? reason : 'The conference is over.';
};

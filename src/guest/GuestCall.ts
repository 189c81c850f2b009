import { Belongings } from '../foundation/belongings';
import type { Account, Call } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { enterAsGuest, watchMedia, watchMicrophone } from './enterAsGuest';
import { mediaTrouble } from './mediaTrouble';

export type Progress =
  | { phase: 'idle' }
  | { phase: 'connecting' | 'ringing' }
  | { phase: 'talking'; since: number; picture: MediaStream | null }
  | { phase: 'over'; why: string };

/** What people read when a call ends before its time, by the code it ends with. */
const reasons: [RegExp, string][] = [
  [/^404/, 'This link no longer works.'],
  [/^(480|408)/, 'Nobody answers. Please try again later.'],
  [/^(486|600|603)/, 'Not available at the moment.'],
];

/** One call of somebody without an account. All that it opens ends with it. */
export class GuestCall {
  private readonly owned = new Belongings();

  constructor(
    private readonly target: string,
    private readonly changed: (progress: Progress) => void,
  ) {}

  async start(name: string): Promise<void> {
    this.changed({ phase: 'connecting' });
    this.owned.add(phone.events.on('pageLeft', () => this.hangUp()));
    let microphone: MediaStream;
    try {
      microphone = await this.openMicrophone();
    } catch (error) {
      return this.end(mediaTrouble(error as Error, 'call'));
    }
    if (!this.owned.lasts) return;
    await enterAsGuest(this.target, name, this.owned, {
      entered: (account) => this.dial(account, microphone),
      failed: (why) => this.end(reasonFor(why)),
    });
  }

  hangUp(): void {
    this.end('You have hung up.');
  }

  private async openMicrophone(): Promise<MediaStream> {
    const stream = await phone.webrtc!.getUserMedia({ audio: true });
    this.owned.add(() => {
      for (const track of stream.getTracks()) track.stop();
    });
    return stream;
  }

  private dial(account: Account, localStream: MediaStream): void {
    const call = account.call(this.target, { localStream, lets: { audio: true } });
    this.owned.add(() => call.terminate());
    watchMicrophone(call, localStream, this.owned, (error) => this.end(mediaTrouble(error, 'call')));
    let answeredAt = 0;
    call.on('stateChanged', (_, state, { reason = '' }) => {
      if (state === 'ringing') this.changed({ phase: 'ringing' });
      if (state === 'accepted') watchMedia(call, (why) => this.end(why));
      if (state === 'established') this.showPicture(call, (answeredAt = Date.now()));
      if (state === 'terminated') this.end(reasonFor(reason));
    });
    call.on('updateRequest', () => call.answerUpdate({}));
    call.on('mediaUpdated', () => this.showPicture(call, answeredAt));
  }

  private showPicture(call: Call, since: number): void {
    const stream = call.getRemoteStreams().find((one) => one.getVideoTracks().length > 0) ?? null;
    this.changed({ phase: 'talking', since, picture: stream });
  }

  private end(why: string): void {
    if (!this.owned.lasts) return;
    this.owned.release();
    this.changed({ phase: 'over', why });
  }
}

const reasonFor = (reason: string): string =>
  reasons.find(([code]) => code.test(reason))?.[1] ??
  (reason && !reason.startsWith('200') ? reason : 'The call is over.');

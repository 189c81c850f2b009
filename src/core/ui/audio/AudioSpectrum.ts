import { phone } from '../../../platform/phone';

/** Whatever receives sound: a call or one connection of a room. */
export interface Receiving {
  getReceivers?(): readonly { track: { kind: string; id: string; pcId?: number } | null }[];
}

type Answer = boolean | 'not_implemented';

/** Several views share one analysis: it begins with the first of them and ends with the last. */
class Analysis {
  private users = 0;

  constructor(private readonly end: () => Promise<void> | undefined) {}

  async join(begin: () => Promise<boolean>): Promise<Answer> {
    if (!phone.audioSpectrum) return 'not_implemented';
    this.users += 1;
    if (this.users > 1) return true;
    try {
      return await begin();
    } catch (error) {
      this.users -= 1;
      throw error;
    }
  }

  async leave(): Promise<void> {
    this.users = Math.max(0, this.users - 1);
    if (!this.users) await this.end()?.catch(() => undefined); // it ends with the app at the latest
  }
}

const ofCall = new Analysis(() => phone.audioSpectrum?.stop());
const ofMicrophone = new Analysis(() => phone.audioSpectrum?.stopMic());

export const AudioSpectrum = {
  available: (): boolean => phone.audioSpectrum !== null,

  /** Of what the other side says. Whoever comes second gets the range of the first. */
  async start(call: Receiving | null | undefined, fLow = 1000, fHigh = 16000): Promise<Answer> {
    if (phone.audioSpectrum && !call) throw new Error('AudioSpectrum.start: call is required');
    return ofCall.join(async () => {
      const track = call
        ?.getReceivers?.()
        .find((receiver) => receiver.track?.kind === 'audio' && receiver.track.id)?.track;
      if (!track) throw new Error('AudioSpectrum.start: no remote audio track');
      return phone.audioSpectrum!.start(track.pcId ?? -1, track.id, fLow, fHigh);
    });
  },
  stop: (): Promise<void> => ofCall.leave(),
  startMic: (): Promise<Answer> => ofMicrophone.join(() => phone.audioSpectrum!.startMic()),
  stopMic: (): Promise<void> => ofMicrophone.leave(),
};

import { isSealed, openFrame, sealFrame, type SealingKey } from './sealedFrame';

export interface Keyed {
  sealing: SealingKey;
  clearBytes: number;
}

/** The other side seals all its tracks at once. What stays open for longer comes from somebody on the way. */
const SWITCHES_WITHIN_MS = 10_000;

/** What a frame becomes; null: it goes no further. */
type Pass = (frame: Uint8Array) => Promise<Uint8Array | null>;

export type FrameCounts = Pick<FrameDoor, 'opened' | 'refused'>;

/** Where the frames of one track leave the phone, or come in. Without a key they pass as they are. */
export class FrameDoor {
  keyed: Keyed | null = null;
  /** Sealed frames that this side could open. */
  opened = 0;
  /** Frames that were held back: ear and eye miss them. */
  refused = 0;
  /** Since when it gets open frames although other tracks are sealed. */
  private leftOpenSince: number | null = null;

  readonly seal: Pass = async (frame) => {
    if (!this.keyed || frame.length === 0) return frame;
    return sealFrame(frame, this.keyed.sealing, this.keyed.clearBytes);
  };

  /** The other side begins to seal when it knows that this one can open. From its first sealed frame on, others are refused. */
  readonly open: Pass = async (frame) => {
    if (frame.length === 0) return frame; // a pause in the sound
    const isClear = !isSealed(frame);
    if (isClear && this.opened === 0 && !this.isLeftOpen()) return frame;
    const { sealing } = this.keyed ?? {};
    const opened = isClear || !sealing ? null : await openFrame(frame, sealing);
    if (opened) {
      this.opened += 1;
      sealing!.hasOpened = true;
    } else this.refused += 1;
    return opened;
  };

  private isLeftOpen(): boolean {
    if (!this.keyed?.sealing.hasOpened) return false;
    this.leftOpenSince ??= performance.now();
    return performance.now() - this.leftOpenSince > SWITCHES_WITHIN_MS;
  }
}

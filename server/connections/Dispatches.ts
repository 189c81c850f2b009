import type { Device, Switchboard } from './Switchboard';

/**
 * What one device is told of one matter, in order. It belongs to the device and not to a socket: what a lost one may have
 * swallowed is told again on the next.
 */
export class Dispatches {
  private told = 0;
  private unheard: { number: number; frame: string }[] = [];

  constructor(
    private readonly switchboard: Switchboard,
    private readonly to: Pick<Device, 'account' | 'id'>,
    private readonly matter: string,
  ) {}

  /** While it has a socket. */
  get device(): Device | undefined {
    return this.switchboard.devicesOf(this.to.account).find(({ id }) => id === this.to.id);
  }

  /** Each has a number, from 1. */
  tell(write: (number: number) => string): void {
    const number = ++this.told;
    const frame = write(number);
    this.unheard.push({ number, frame });
    this.device?.line.send(frame);
    this.forgetOnceHeard();
  }

  repeat(): void {
    for (const { frame } of this.unheard) this.device?.line.send(frame);
    this.forgetOnceHeard();
  }

  /** It means nothing any more. */
  forget(): void {
    this.unheard = [];
  }

  private forgetOnceHeard(): void {
    const heard = this.told;
    this.device?.line.whenHeard(this.matter, () => {
      this.unheard = this.unheard.filter(({ number }) => number > heard);
    });
  }
}

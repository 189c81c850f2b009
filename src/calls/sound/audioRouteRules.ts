import type { AudioDevice, CommunicationsDevices } from '../../platform/modules';

export const EARPIECE = 'BUILTIN_EARPIECE';
export const SPEAKER = 'BUILTIN_SPEAKER';
export const WIRED_HEADSET = 'WIRED_HEADSET';

/** Also before anything is known of the route. */
export const isBuiltIn = (route: string | null): boolean => !route || route === EARPIECE || route === SPEAKER;

/** The first that is there gets the sound. */
const headsets = ['USB_HEADSET', 'BLUETOOTH_SCO', WIRED_HEADSET];

type Typed = readonly Pick<AudioDevice, 'type'>[];

export const hasHeadset = (outputs: Typed): boolean => bestHeadset(outputs) !== null;
export const bestHeadset = (outputs: Typed): string | null =>
  headsets.find((wanted) => outputs.some(({ type }) => type === wanted)) ?? null;

export const sameDevice = (one: AudioDevice | null, other: AudioDevice | null): boolean =>
  one?.id === other?.id && one?.type === other?.type && one?.name === other?.name;
export const sameDevices = (some: readonly AudioDevice[], others: readonly AudioDevice[]): boolean =>
  some.length === others.length && some.every((device, index) => sameDevice(device, others[index]!));

export const sortedByName = (devices: readonly AudioDevice[]): AudioDevice[] =>
  devices.toSorted((one, other) => one.name.localeCompare(other.name));

const MAX_CORRECTIONS = 3;
const CORRECT_AGAIN_AFTER_MS = 1000;

export interface RouteWatch {
  /** What the user, or the app, has chosen. */
  desired: string;
  corrections: number;
  correctedAt: number;
}

/** What to do when the phone has moved the sound by itself. */
export function judgeRoute(
  { correctedAt, corrections, desired }: RouteWatch,
  { folded, outputs, reported }: { reported: string; outputs: Typed; folded: boolean },
  now: number,
): 'accept' | 'correct' | 'wait' {
  // The earpiece is inside the folded phone.
  if (folded && reported === SPEAKER && desired === EARPIECE) return 'accept';
  if (!outputs.some(({ type }) => type === desired) || corrections >= MAX_CORRECTIONS) return 'accept';
  return corrections > 0 && now - correctedAt <= CORRECT_AGAIN_AFTER_MS ? 'wait' : 'correct';
}

const FORGET_HEADPHONES_AFTER_MS = 4000;
/** Those that iOS knows by their own type, whatever they are called. */
const isAnotherHeadset = ({ type }: AudioDevice): boolean => type !== WIRED_HEADSET && headsets.includes(type);
const looksLikeHeadphones = (device: AudioDevice): boolean =>
  !isAnotherHeadset(device) && (/headphone|headset/i.test(device.name) || device.type.startsWith('UNKNOWN'));

/**
 * iOS reports headphones under changing names, and goes on offering the earpiece beside them. Answers the devices as
 * they are, and remembers headphones while the loudspeaker is used for a moment.
 */
export class Headphones {
  private areOn = false;
  private seenAt = 0;

  settle<Devices extends Pick<CommunicationsDevices, 'outputs' | 'selected'>>(reported: Devices, now: number): Devices {
    const { outputs, selected } = reported;
    const areHere =
      outputs.some(({ type }) => type === WIRED_HEADSET) || (selected !== null && looksLikeHeadphones(selected));
    if (areHere) {
      this.areOn = true;
      this.seenAt = now;
    } else if (selected?.type === EARPIECE || (selected && isAnotherHeadset(selected))) this.areOn = false;
    else if (selected?.type === SPEAKER && now - this.seenAt > FORGET_HEADPHONES_AFTER_MS) this.areOn = false;
    if (!this.areOn) return reported;

    const wired = outputs.find(({ type }) => type === WIRED_HEADSET) ?? {
      id: selected?.id ?? '',
      type: WIRED_HEADSET,
      name: selected?.name ?? 'Wired headset',
    };
    const others = outputs.filter(({ type }) => type !== EARPIECE && type !== WIRED_HEADSET);
    const isElsewhere = selected !== null && (selected.type === SPEAKER || isAnotherHeadset(selected));
    return { ...reported, outputs: [wired, ...others], selected: isElsewhere ? selected : wired };
  }
}

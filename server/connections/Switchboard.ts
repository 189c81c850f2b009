import { type EventData, type EventName, writeEvent } from '../../src/nuvrartc/wire';
import type { Timers } from '../Timers';
import type { Line } from './Line';

/** A device whose account is registered now. */
export interface Device {
  readonly account: string;
  readonly id: string;
  readonly displayName: string;
  readonly line: Line;
}

/** So long, the calls and conferences of a device that has lost its socket go on. */
const HELD_MS = 60_000;

/** Knows who can be reached at this moment, and who may be back soon. */
export class Switchboard {
  private readonly devices = new Map<string, Map<string, Device>>();
  private readonly held = new Map<string, Device>();
  private readonly listeners: ((device: Device) => void)[] = [];

  constructor(private readonly timers: Pick<Timers, 'later'>) {}

  /** Tells of devices that have left, or have lost their socket and didn't come back in time. */
  whenGone(listener: (device: Device) => void): void {
    this.listeners.push(listener);
  }

  /** A newer socket of the same device takes the older one's place. */
  connect(device: Device): void {
    const others = this.devices.get(device.account) ?? new Map<string, Device>();
    for (const before of [others.get(device.id), device.line.devices.get(device.account)]) {
      if (before) this.disconnect(before);
    }
    this.held.delete(nameOf(device));
    this.devices.set(device.account, others.set(device.id, device));
    device.line.devices.set(device.account, device);
  }

  /** `hasLeft`: it won't come back, and nobody waits for it. */
  disconnect(device: Device, hasLeft = false): void {
    if (device.line.devices.get(device.account) === device) device.line.devices.delete(device.account);
    const others = this.devices.get(device.account);
    if (others?.get(device.id) !== device) return;
    others.delete(device.id);
    if (others.size === 0) this.devices.delete(device.account);
    if (hasLeft) this.tellGone(device);
    else this.hold(device);
  }

  private hold(device: Device): void {
    this.held.set(nameOf(device), device);
    this.timers.later(HELD_MS, () => {
      if (this.held.get(nameOf(device)) !== device) return; // it was back meanwhile, and may have gone once more
      this.held.delete(nameOf(device));
      this.tellGone(device);
    });
  }

  private tellGone(device: Device): void {
    for (const listener of this.listeners) listener(device);
  }

  /** Whether any device of the account is here, or may be back. */
  knows(account: string): boolean {
    return this.devices.has(account) || [...this.held.values()].some((device) => device.account === account);
  }

  devicesOf(account: string): Device[] {
    return [...(this.devices.get(account)?.values() ?? [])];
  }

  tellOne<Name extends EventName>(device: Device, event: Name, data: Omit<EventData[Name], 'account'>): void {
    device.line.send(writeEvent(event, { ...data, account: device.account } as EventData[Name]));
  }

  tell<Name extends EventName>(
    account: string,
    event: Name,
    data: Omit<EventData[Name], 'account'>,
    except?: Device,
  ): void {
    const listeners = this.devicesOf(account).filter((device) => device !== except);
    if (listeners.length === 0) return;
    const frame = writeEvent(event, { ...data, account } as EventData[Name]);
    for (const device of listeners) device.line.send(frame);
  }
}

const nameOf = ({ account, id }: Device): string => `${account} ${id}`;

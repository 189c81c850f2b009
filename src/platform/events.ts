import type { Subscription } from './subscription';

/** The one bus for events of the phone's modules and of the app itself. */
export interface DeviceEvents {
  emit(name: string, payload?: unknown): void;
  on<Payload = unknown>(name: string, handler: (payload: Payload) => void): Subscription;
}

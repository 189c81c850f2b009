import type { Subscription } from './subscription';

export interface NetworkState {
  type: 'wifi' | 'cellular' | 'none' | 'other';
  connected: boolean;
  internetReachable: boolean;
  ipAddress: string | null;
}

export interface SocketEvents {
  open?(): void;
  message?(text: string): void;
  close?(event: { code: number; reason: string }): void;
  error?(message: string): void;
}

/** A plain WebSocket that ends with the run of the app and when the phone loses its network. */
export interface PhoneSocket {
  send(text: string): void;
  close(): void;
}

export interface Network {
  state(): NetworkState;
  /** Hears the present state at once, and every change. */
  onState(changed: (state: NetworkState) => void): Subscription;
  openSocket(url: string, events: SocketEvents): PhoneSocket;
}

import type { ServerControls } from './controls/ServerControls';

export interface ServerOptions {
  /** 0, the default, takes any free port. */
  port?: number;
  /** Keeps accounts, messages and files there; without a folder all is gone when the server stops. */
  folder?: string;
  /** Passwords by address, for accounts that are made when they are missing. */
  accounts?: Record<string, string>;
  /** False leaves contacts on the phones: each first sign-in is half a second shorter then. */
  addressBook?: boolean;
  /** Where people without the app call from a browser: the page with the phone is served there, not by this server. */
  publicUrl?: string;
  /** Lets other processes on this machine reach the controls under "/controls". */
  remoteControls?: boolean;
}

export interface LocalServer {
  readonly port: number;
  /** "http://localhost:5190": discovery, configuration, settings and files lie under it. */
  readonly url: string;
  /** "ws://localhost:5190/ws". */
  readonly wsServer: string;
  readonly domains: readonly string[];
  readonly controls: ServerControls;
  stop(): Promise<void>;
  /** Leaves all as it is at this moment, like a process that is killed. */
  kill(): Promise<void>;
}

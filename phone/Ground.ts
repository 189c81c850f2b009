import type { GivenFile } from './questions';
import type { MediaOptions } from '../src/platform/pickers';
import type { Timers } from '../src/platform/timers';
import type { WindowSize } from '../src/platform/app';
import type { CallTone } from './PhoneView';
import type { ScreenPicture } from './system/ScreenCapture';
import type { Content, Folder } from './storage/Folder';
import type { RunSql } from './storage/sqliteEngine';

export interface StillOptions {
  timeMs: number;
  maxWidth: number;
  maxHeight: number;
  /** "image/jpeg" */
  type: string;
}

export type MediaDevice = 'camera' | 'microphone';

export interface Sending {
  headers: Record<string, string>;
  body: Content;
  over: AbortSignal;
  progress(sent: number, total: number): void;
}

/** What differs between a browser and Node.js: where SQL runs, where bytes lie, how they travel. The rest is shared. */
export interface Ground {
  /** Drawn once for the phone, and kept outside everything that the app can wipe. */
  deviceId: string;
  /** On Wi-Fi. */
  lanAddress: string;
  runSql: RunSql;
  folder: Folder;
  /** Made when the phone is new. It can't be read out, and lies outside everything that the app can wipe. */
  secretKey: Promise<CryptoKey>;
  openWebSocket(url: string): WebSocket;
  /** Also on time while nobody looks at the phone. */
  timers: Timers;
  /** POST. Browsers tell how far an upload is only outside `fetch`. */
  send(url: string, sending: Sending): Promise<{ status: number; body: string }>;
  /** Whether the browser keeps it from the whole page. It may put the question to the person only when `mayAsk`. */
  refuses(device: MediaDevice, mayAsk: boolean): Promise<boolean>;
  /** Again and again, until the answered function is called. */
  playTone(tone: CallTone): () => void;
  /** Answers the phone's screen, of the size that it has then. `stopped`: the app has had enough of it. */
  captureScreen(size: () => WindowSize, stopped: () => void): ScreenPicture;
  /** Shows an address outside the phone. */
  openLink(url: string): void;
  /** A photo or a video as the app wants it: within its measures, and with them. */
  fitMedia(file: GivenFile, options: MediaOptions): Promise<GivenFile>;
  /** A picture from a video. */
  takeStill(video: Content, options: StillOptions): Promise<Content>;
}

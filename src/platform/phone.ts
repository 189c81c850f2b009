import type { AppHost, AppWindow, Keyboard, SystemAlert } from './app';
import type { SpectrumAnalysis } from './audioSpectrum';
import type { NativeCallRecorder } from './callRecorder';
import type { CallAudio } from './callAudio';
import type { CallScreen } from './callScreen';
import type { Crypto } from './crypto';
import type { Databases } from './database';
import type { Deployment } from './deployment';
import type { Device } from './device';
import type { Errors } from './errors';
import type { DeviceEvents } from './events';
import type { Files } from './files';
import type { Geolocation } from './geolocation';
import type { Http, Transfers } from './http';
import type { Images } from './images';
import type { KeyValue } from './keyValue';
import type { NativeModules } from './modules';
import type { Network } from './network';
import type { Notifications } from './notifications';
import type { Permissions } from './permissions';
import type { Pgp } from './pgp';
import type { PhoneBook } from './phoneBook';
import type { Pickers, QrReader, Sharing } from './pickers';
import type { Push } from './push';
import type { Recorder } from './recorder';
import type { Secrets } from './secrets';
import type { Sockets } from './sockets';
import type { Sounds } from './sounds';
import type { Timers } from './timers';
import type { WebRtc } from './webrtc';

/** What goes on while the app is closed: lent to each run of the app. */
export interface PhoneBodyFacilities {
  readonly device: Device;
  readonly deployment: Deployment;
  readonly app: AppHost;
  readonly keyboard: Keyboard;
  readonly window: AppWindow;
  readonly alert: SystemAlert;
  readonly keyValue: KeyValue;
  readonly files: Files;
  readonly databases: Databases;
  readonly secrets: Secrets;
  readonly transfers: Transfers;
  readonly network: Network;
  /** Null on a phone that can't find out where it is. */
  readonly geolocation: Geolocation | null;
  readonly permissions: Permissions;
  readonly callScreen: CallScreen;
  readonly callAudio: CallAudio;
  readonly push: Push;
  readonly notifications: Notifications;
  readonly phoneBook: PhoneBook;
  readonly pickers: Pickers;
  readonly sharing: Sharing;
  readonly qr: QrReader;
  readonly modules: NativeModules;
}

/** What lives and dies with one run of the app. */
export interface RunFacilities {
  readonly http: Http;
  readonly timers: Timers;
  readonly events: DeviceEvents;
  readonly errors: Errors;
  readonly sockets: Sockets;
  readonly sounds: Sounds;
  /** Null where there is none. */
  readonly audioSpectrum: SpectrumAnalysis | null;
  /** Null where calls can't be recorded. */
  readonly callRecorder: NativeCallRecorder | null;
  readonly recorder: Recorder;
  readonly pgp: Pgp;
  readonly crypto: Crypto;
  readonly images: Images;
  /** Null on a phone whose system can make no calls over the internet. */
  readonly webrtc: WebRtc | null;
}

/** Everything the app asks of a phone. */
export interface Phone extends PhoneBodyFacilities, RunFacilities {}

/**
 * The phone of this run of the app. Each run has modules of its own (a frame in the browser, a fresh module graph in
 * tests), so what is process-wide in the app, like the log or the theme, can reach its phone from here.
 */
export let phone: Phone;
export function usePhone(given: Phone): void {
  phone = given;
}

import type { DeviceEvents } from '../../src/platform/events';
import type { Files } from '../../src/platform/files';
import type { Network } from '../../src/platform/network';
import type { RunFacilities } from '../../src/platform/phone';
import { browserMedia } from './media/browser/browserMedia';
import { MediaEngine, type MediaNeeds } from './media/MediaEngine';
import { browserImages } from './browserImages';
import { browserSounds } from './browserSounds';
import { cryptoPrimitives } from './crypto';
import { errorsOfPage } from './errors';
import { httpClient, sendFromPage } from './http';
import { pgpWith } from './pgp';
import { socketsOn } from './sockets';
import { socketsViaHelper } from './socketsViaHelper';
import { callRecorder } from './sound/callRecorder';
import { audioSpectrum } from './sound/audioSpectrum';
import { recorder } from './sound/recorder';
import { vibration } from './vibration';
import { workerPgp } from './workerPgp';
import { workerTimers } from './workerTimers';

export { deviceEvents } from './events';

/** What the facilities of one run ask of the rest of the phone. */
export interface RunNeeds extends MediaNeeds {
  files: Files;
  network: Network;
  /** Made first, by `deviceEvents()`: the phone's body emits on the same bus. */
  events: DeviceEvents;
  /** Ends with the run: nothing of it may go on. */
  over: AbortSignal;
  /** Milliseconds on, off, on...; an empty list stops. */
  vibrate(pattern: number[]): void;
  isCameraFrozen(): boolean;
  /** Closes the app after an error that leaves nothing of it. */
  crash(): void;
}

/** In the browser, with workers. `runFacilitiesInNode` of ./inNode answers the same for tests under Vitest. */
export function runFacilities({
  files,
  network,
  events,
  over,
  vibrate,
  crash,
  isCameraFrozen,
  ...needs
}: RunNeeds): RunFacilities {
  const media = new MediaEngine(browserMedia(isCameraFrozen), { network, over, ...needs });
  const timers = workerTimers();
  return {
    http: httpClient(network, over, sendFromPage),
    timers,
    events,
    errors: errorsOfPage(crash, () => document.querySelector('#root')),
    sounds: { ...browserSounds(files), ...vibration(vibrate) },
    pgp: pgpWith(workerPgp(), files),
    crypto: cryptoPrimitives,
    images: browserImages(files),
    audioSpectrum: audioSpectrum(media, events, over),
    callRecorder: callRecorder(media, files, over),
    recorder: recorder(media, files, timers, over),
    sockets: socketsOn(socketsViaHelper(), network, over),
    webrtc: media,
  };
}

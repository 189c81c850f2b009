import type { RunFacilities } from '../../src/platform/phone';
import { makeIdentity } from '../helper/certificate';
import { listenHere } from '../helper/listening';
import { memoryMedia } from '../memory/media/memoryMedia';
import type { RunNeeds } from './inBrowser';
import { cryptoPrimitives } from './crypto';
import { uncaughtErrors } from './errors';
import { httpClient, send } from './http';
import { MediaEngine } from './media/MediaEngine';
import { nodeCallRecorder } from './nodeCallRecorder';
import { nodeImages } from './nodeImages';
import { nodePgp } from './nodePgp';
import { nodeRecorder } from './nodeRecorder';
import { nodeSounds } from './nodeSounds';
import { pgpWith } from './pgp';
import { socketsOn } from './sockets';
import { ordinaryTimers } from './timers';
import { vibration } from './vibration';

export { deviceEvents } from './events';

/** The facilities of a run for tests: no workers, so that Vitest's fake timers hold, and neither sound nor drawing. */
export const runFacilitiesInNode = ({
  files,
  network,
  events,
  over,
  vibrate,
  crash,
  isCameraFrozen,
  ...media
}: RunNeeds): RunFacilities => {
  const timers = ordinaryTimers(over);
  const engine = new MediaEngine(memoryMedia(isCameraFrozen), { network, over, ...media });
  return {
    http: httpClient(network, over, send),
    timers,
    events,
    errors: uncaughtErrors(crash), // what nobody catches fails the test, unless a scenario reports it here
    sounds: { ...nodeSounds(files), ...vibration(vibrate) },
    pgp: pgpWith(nodePgp, files),
    crypto: cryptoPrimitives,
    images: nodeImages(files),
    audioSpectrum: null,
    callRecorder: nodeCallRecorder(files),
    recorder: nodeRecorder(engine, files, timers),
    sockets: socketsOn({ listen: listenHere, makeIdentity: async () => makeIdentity() }, network, over),
    webrtc: engine,
  };
};

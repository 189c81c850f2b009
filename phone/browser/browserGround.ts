import type { Ground } from '../Ground';
import { makeSecretKey } from '../storage/secrets';
import type { FolderOperations } from './folder.worker';
import { workerTimers } from '../run/workerTimers';
import { keptOnce } from './keptOnce';
import { captureScreen } from './captureScreen';
import { lanAddress } from './lanAddress';
import { refusesDevice } from './refusesDevice';
import { playTone } from './playTone';
import { sendByRequest } from './sendByRequest';
import { fitMedia, takeStill } from './mediaTools';
import type { SqliteOperations } from './sqlite.worker';
import { callWorker } from './workerCalls';

/** The browser deals with pages, mail and calls; maps, shops and settings are for a real phone. */
function openLink(url: string): void {
  if (!/^(https?|mailto|tel):/i.test(url)) return;
  Object.assign(document.createElement('a'), { href: url, target: '_blank', rel: 'noopener' }).click();
}

/** The phone's data in this browser. One page at a time may stand on it: the database admits no second. */
export async function browserGround(phone: string): Promise<Ground> {
  const [sqlite, folder, deviceId, address] = await Promise.all([
    callWorker<SqliteOperations>(
      new Worker(new URL('./sqlite.worker.ts', import.meta.url), { type: 'module', name: phone }),
    ),
    callWorker<FolderOperations>(
      new Worker(new URL('./folder.worker.ts', import.meta.url), { type: 'module', name: phone }),
    ),
    keptOnce(`${phone}/deviceId`, async () => crypto.randomUUID()),
    lanAddress(),
  ]);
  return {
    deviceId,
    lanAddress: address,
    secretKey: keptOnce(`${phone}/secretKey`, makeSecretKey),
    runSql: sqlite.run,
    folder,
    openWebSocket: (url) => new WebSocket(url),
    timers: workerTimers(),
    refuses: refusesDevice,
    playTone,
    captureScreen,
    openLink,
    fitMedia,
    takeStill,
    send: sendByRequest,
  };
}

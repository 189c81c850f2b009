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

/** "geo:52.37,4.9?q=..." and "maps:?ll=52.37,4.9&q=..." open a map on a phone; here there is one on the web. */
function pageOf(url: string): string | null {
  const [, latitude, longitude] = /^(?:geo:|maps:\?ll=)(-?[\d.]+),(-?[\d.]+)/i.exec(url) ?? [];
  if (latitude)
    return `https://www.openstreetmap.org/?mlat=${latitude}&mlon=${longitude}#map=17/${latitude}/${longitude}`;
  return /^(https?|mailto|tel):/i.test(url) ? url : null;
}

/** The browser deals with pages, mail, calls and maps; shops and settings are for a real phone. */
function openLink(url: string): void {
  const href = pageOf(url);
  if (href) Object.assign(document.createElement('a'), { href, target: '_blank', rel: 'noopener' }).click();
}

/**
 * The phone's data in this browser. One page at a time may stand on it: the database admits no second.
 * What is asked of the storage before it is `ready` waits for it, and meanwhile the app loads.
 */
export async function browserGround(phone: string): Promise<{ ground: Ground; ready: Promise<unknown> }> {
  const sqlite = callWorker<SqliteOperations>(
    new Worker(new URL('./sqlite.worker.ts', import.meta.url), { type: 'module', name: phone }),
  );
  const folder = callWorker<FolderOperations>(
    new Worker(new URL('./folder.worker.ts', import.meta.url), { type: 'module', name: phone }),
  );
  const [deviceId, address] = await Promise.all([
    keptOnce(`${phone}/deviceId`, async () => crypto.randomUUID()),
    lanAddress(),
  ]);
  const ground: Ground = {
    deviceId,
    lanAddress: address,
    secretKey: keptOnce(`${phone}/secretKey`, makeSecretKey),
    runSql: sqlite.operations.run,
    folder: folder.operations,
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
  return { ground, ready: Promise.all([sqlite.ready, folder.ready]) };
}

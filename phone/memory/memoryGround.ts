import { WebSocket as NodeWebSocket } from 'ws';
import type { Ground } from '../Ground';
import { lanAddress } from '../helper/listening';
import { ordinaryTimers } from '../run/timers';
import { makeSecretKey } from '../storage/secrets';
import { loadSqlite } from '../storage/loadSqlite';
import { SqliteEngine } from '../storage/sqliteEngine';
import { memoryScreen } from './media/memoryMedia';
import { memoryFolder } from './memoryFolder';

const sqlite = await loadSqlite();

/** The browser's phone on other ground: the same engine without its worker, and bytes in a map. For tests in Node.js. */
export function memoryGround(): Ground {
  const engine = new SqliteEngine(sqlite, () => new sqlite.oo1.DB(':memory:'));
  return {
    deviceId: crypto.randomUUID(),
    lanAddress: lanAddress(),
    secretKey: makeSecretKey(),
    runSql: async (...call) => engine.run(...call),
    folder: memoryFolder(),
    openWebSocket: (url) => new NodeWebSocket(url) as unknown as WebSocket,
    timers: ordinaryTimers(),
    refuses: async () => false,
    playTone: () => () => undefined,
    captureScreen: memoryScreen,
    openLink: () => undefined,
    fitMedia: async (file) => file,
    takeStill: () => Promise.reject(new Error('No video plays in Node.js')),
    async send(url, { headers, body, over, progress }) {
      const response = await fetch(url, {
        method: 'POST',
        headers,
        body: body as Uint8Array<ArrayBuffer>,
        signal: over,
      });
      progress(
        body instanceof Uint8Array ? body.length : body.size,
        body instanceof Uint8Array ? body.length : body.size,
      );
      return { status: response.status, body: await response.text() };
    },
  };
}

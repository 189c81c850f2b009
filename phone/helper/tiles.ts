import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { drawnTile } from './drawnTile';
import { requestOutside } from './requestOutside';

export interface PublicTiles {
  /** The server of the real map, without a final slash. */
  url: string;
  /** The public server wants to know who asks. */
  userAgent: string;
  folder: string;
}

/** After a failure it isn't asked again for so long: a computer without internet need not wait for every tile. */
const PAUSE_MS = 60_000;
const REAL = 'public, max-age=31536000, immutable';
const DRAWN = 'public, max-age=60';

/** Answers for the map: with tiles of the public server, kept on disk, or else with a drawing of where they lie. */
export function tilesFrom(real: PublicTiles | null): (request: IncomingMessage, response: ServerResponse) => boolean {
  let pausedUntil = 0;
  const load = async (tile: string): Promise<Buffer | null> => {
    if (!real) return null;
    const path = join(real.folder, tile.replaceAll('/', '-'));
    const kept = await readFile(path).catch(() => null);
    if (kept || Date.now() < pausedUntil) return kept;
    try {
      const { body, status } = await requestOutside(
        { url: `${real.url}/${tile}`, headers: { 'User-Agent': real.userAgent } },
        '',
      );
      if (status !== 200) throw new Error(`The map server answered ${status}`);
      await mkdir(real.folder, { recursive: true });
      await writeFile(`${path}.part`, body);
      await rename(`${path}.part`, path);
      return body;
    } catch {
      pausedUntil = Date.now() + PAUSE_MS;
      return null;
    }
  };
  return (request, response) => {
    const [, zoom, x, y] = /^\/(\d{1,2})\/(\d{1,7})\/(\d{1,7})\.png$/.exec(request.url ?? '') ?? [];
    if (!zoom || request.method !== 'GET') return false;
    void load(`${zoom}/${x}/${y}.png`).then((picture) => {
      response.writeHead(200, {
        'Content-Type': picture ? 'image/png' : 'image/svg+xml',
        'Cache-Control': picture ? REAL : DRAWN,
        'Cross-Origin-Resource-Policy': 'cross-origin',
      });
      response.end(picture ?? drawnTile(Number(zoom), Number(x), Number(y)));
    });
    return true;
  };
}

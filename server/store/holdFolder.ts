import { rmSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { join, resolve } from 'node:path';

/**
 * Keeps a second server out of the folder. The hold is a socket, so it ends with the process, however that ends; the
 * database's own lock is a folder that a killed server leaves behind.
 */
export async function holdFolder(folder: string): Promise<() => Promise<void>> {
  await mkdir(folder, { recursive: true });
  const place = process.platform === 'win32' ? join('\\\\?\\pipe', resolve(folder)) : join(folder, 'in-use');
  if (await somebodyListens(place)) throw new Error(`Another server uses ${folder}`);
  rmSync(place, { force: true });
  rmSync(join(folder, 'server.db.lock'), { recursive: true, force: true });

  const holder = createServer((visitor) => visitor.destroy()).unref();
  await new Promise<void>((held, failed) => holder.once('error', failed).listen(place, held));
  return () => new Promise((released) => holder.close(() => released()));
}

function somebodyListens(place: string): Promise<boolean> {
  return new Promise((answer) => {
    const visitor = connect(place);
    visitor.once('error', () => answer(false));
    visitor.once('connect', () => {
      visitor.destroy();
      answer(true);
    });
  });
}

import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame, FrameLocator } from 'playwright';
import { startServer } from '../../server';
import type { Phone } from '../../src/platform/phone';
import { addressOf } from '../../test/kit/people';
import { deploymentFor, servesDeployment } from '../deployment';
import { serveBuild } from '../serveBuild';
import type { BenchRow } from './BenchRow';
import { openBrowser, openPhone, secretsOf } from './calls';

const OPENED_TIMES = 3;

/** A chat with so many pictures, of one a minute. They share one file: only those in view are read. */
const fillChat = (app: Frame, account: string, pictures: number): Promise<void> =>
  app.evaluate(
    async ({ account, pictures }) => {
      const { databases, files } = window.facilities as Phone;
      const canvas = new OffscreenCanvas(1200, 900);
      canvas.getContext('2d')!.fillRect(0, 0, 600, 450);
      const picture = `${files.documents}/picture.jpg`;
      const drawn = await canvas.convertToBlob({ type: 'image/jpeg' });
      await files.writeBytes(picture, new Uint8Array(await drawn.arrayBuffer()));
      const db = await databases.open('nuvra.db');
      await db.executeSql(
        `with recursive numbers (n) as (select 1 union all select n + 1 from numbers where n < ?1)
          insert into messages (account, msg_id, from_uri, to_uri, direction, content_type, category, content, metadata,
            received, timestamp, unix_timestamp, has_link)
          select ?2, 'picture' || n, 'bob@alpha.test', ?2, 'incoming', 'application/nuvra-file-transfer', 'image', '',
            json_object('transfer_id', 'picture' || n, 'filename', n || '.jpg', 'filesize', 10000, 'local_url', ?3,
              'sender', json_object('uri', 'bob@alpha.test'), 'receiver', json_object('uri', ?2)),
            2, '"' || strftime('%Y-%m-%dT%H:%M:%fZ', 1700000000 + n * 60, 'unixepoch') || '"', 1700000000 + n * 60, 0
          from numbers`,
        [pictures, account, picture],
      );
      await db.close();
    },
    { account, pictures },
  );

/** From the tap until something can be seen. */
async function openGallery(app: FrameLocator): Promise<number> {
  const image = app.getByText('Image', { exact: true }).first();
  const time = await image.evaluate(async (label: HTMLElement) => {
    const start = performance.now();
    label.click();
    while (!document.querySelector('[aria-label="Show picture 1 in the chat"]'))
      await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
  await image.click();
  await app.getByRole('button', { name: 'Show picture 1 in the chat' }).waitFor({ state: 'detached' });
  return time;
}

async function measure(pictures: number): Promise<number> {
  const server = await startServer({ addressBook: false });
  await server.controls.seedAccount({ address: addressOf('alice'), ...secretsOf('alice') });
  const build = await serveBuild([servesDeployment(deploymentFor(server))]);
  const folder = await mkdtemp(join(tmpdir(), 'nuvra-galleries-'));
  const browser = await openBrowser(folder);
  try {
    const { app } = await openPhone(browser, build.port, 'alice', (frame) =>
      fillChat(frame, addressOf('alice'), pictures),
    );
    await app.getByRole('searchbox').fill(addressOf('bob'));
    await app.getByRole('button', { name: 'Chat', exact: true }).click();
    await app.getByRole('button', { name: 'Search messages' }).click();
    const times: number[] = [];
    for (let time = 0; time < OPENED_TIMES; time += 1) times.push(await openGallery(app));
    return times.sort((one, other) => one - other)[Math.floor(OPENED_TIMES / 2)]!;
  } finally {
    await browser.close();
    await build.close();
    await server.stop();
    await rm(folder, { recursive: true, force: true });
  }
}

export const galleryRows: BenchRow[] = [{ name: 'from "Image" to the first pictures of a chat', measure }];

import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { choose } from './atThePhone';
import { openChat, photo } from './chatWithPictures';
import type { PhoneInBrowser } from './openPhone';
import { openTown } from './openTown';

/** Answers how to free space again. */
async function fillDisk({ inApp, page }: PhoneInBrowser): Promise<() => Promise<unknown>> {
  const browser = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  const { usage: quotaSize } = await browser.send('Storage.getUsageAndQuota', { origin });
  await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });
  // The browser has promised some room before: it has to be used up.
  await inApp(async ({ databases }) => {
    const database = await databases.open('nuvra.db');
    await database.executeSql('create table if not exists filler (text)').catch(() => undefined);
    for (const size of [20_000, 10])
      for (let refused = 0; refused < 3; )
        await database
          .executeSql('insert into filler values (?)', ['x'.repeat(size)])
          .then(() => (refused = 0))
          .catch(() => (refused += 1));
  });
  return () => browser.send('Storage.overrideQuotaForOrigin', { origin });
}

test('who is blocked or renamed on a full phone is shown as before, and stays blocked once there is space', async () => {
  const carol = await (await openTown()).signIn('carol');
  const { app, inApp, reload } = carol;
  await inApp(async ({ databases }) => {
    const database = await databases.open('nuvra.db');
    for (const name of ['Bob', 'Dave'])
      await database.executeSql(
        `insert into contacts (account, contact_id, uri, uris, name, tags, timestamp)
         values ('carol@alpha.test', ?1, ?1 || '@alpha.test', ?1 || '@alpha.test', ?2, '', unixepoch())`,
        [name.toLowerCase(), name],
      );
  });
  await reload();
  const person = (name: string): Locator => app.getByText(name, { exact: true }).first();
  await person('Dave').waitFor();
  const freeSpace = await fillDisk(carol);

  await person('Dave').click();
  await choose(app, 'Block');
  await app
    .getByText(/Not enough free space/)
    .first()
    .waitFor();
  await person('Bob').click();
  await choose(app, 'Edit contact...');
  await app.getByLabel('Display name').fill('Robert');
  await app.getByRole('button', { name: 'Save' }).click();
  await person('Bob').waitFor();
  await app.getByText('Robert').waitFor({ state: 'detached' });
  expect(await app.getByText('Blocked', { exact: true }).count()).toBe(0);

  await freeSpace();
  await app.getByRole('button', { name: 'Back' }).click();
  await person('Dave').click();
  await choose(app, 'Block');
  await app.getByText('Blocked', { exact: true }).waitFor();
  await reload();
  await app.getByText('Blocked', { exact: true }).waitFor();
});

test('a photo can be deleted on a full phone, and a text that can not is still there', async () => {
  const bob = await (await openTown()).signIn('bob');
  const { app, inApp } = bob;
  const { button, sendPhotos } = await openChat(bob, 'alice');
  const bubbles = app.getByRole('group', { name: /message/i });
  const remove = async (): Promise<void> => {
    for (const name of ['More actions', 'Delete', 'Delete message']) await button(name).click();
  };
  await app.getByRole('textbox', { name: 'Message' }).fill('Look');
  await button('Send').click();
  await sendPhotos([photo('red')]);
  await expect.poll(() => bubbles.last().innerText()).toContain('✓');
  await inApp(async ({ databases, files }) => {
    const database = await databases.open('nuvra.db');
    const { rows } = await database.executeSql(
      "select metadata ->> 'local_url' as path from messages where metadata ->> 'filename' = '0.jpg'",
    );
    await files.writeBytes(`${String(rows.item(0)['path'])}.large`, new Uint8Array(3e6));
  });
  await fillDisk(bob);

  await bubbles.first().click({ button: 'right' });
  await remove();
  await button('Message menu').click();
  await remove();
  await expect.poll(() => bubbles.allInnerTexts()).toEqual([expect.stringMatching(/^Look/)]);
  const stored = await inApp(async ({ databases }) => {
    const database = await databases.open('nuvra.db');
    const { rows } = await database.executeSql("select content from messages where to_uri like 'alice@%'");
    return Array.from({ length: rows.length }, (_, place) => rows.item(place)['content']);
  });
  expect(stored).toEqual(['Look']);
});

test('nothing that was sent from a phone is left on it once it is wiped', async () => {
  const bob = await (await openTown()).signIn('bob');
  const { app, inApp, page } = bob;
  const { button, sendPhotos } = await openChat(bob, 'alice');
  await bob.controls.setPermission('storage', 'granted');
  await sendPhotos(['red', 'green', 'blue', 'gold'].map((color) => photo(color)));
  await button('Attach photos or videos').click({ delay: 1000 }); // held, it picks documents
  await page.evaluate(async () => {
    const { answer, whenAsked } = window.phone.controls;
    answer(await whenAsked('documents'), [
      { name: 'passport.pdf', type: 'application/pdf', content: new Blob(['%PDF']) },
    ]);
  });
  await app.getByText('passport.pdf').first().waitFor();
  const findSent = (): Promise<string[]> =>
    inApp(async ({ files }) => {
      const inFolder = async (folder: string): Promise<string[]> => {
        const entries = await files.list(folder);
        const found = await Promise.all(entries.map(async ({ isFile, path }) => (isFile ? [path] : inFolder(path))));
        return found.flat();
      };
      const all = (await Promise.all([files.documents, files.caches].map(inFolder))).flat();
      return all.filter((path) => /\.(jpg|pdf)/.test(path));
    });
  // Each lies here once, when its sealed copy has left.
  await expect.poll(findSent).toHaveLength(5);

  await button('Back').click();
  await choose(app, 'Private key...', 'Wipe device...');
  for (const tap of ['Wipe', 'Are you sure?', 'Wipe now']) await button(tap).click();
  await app.getByText('Sign in to continue').waitFor();
  expect(await findSent()).toEqual([]);
});

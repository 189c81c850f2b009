import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import type { PhoneInBrowser } from './openPhone';
import { type BrowserTown, openTown } from './openTown';

const MESSAGES = 3000;

/** Bob has written to alice for weeks. "Number 1" is his oldest text, some are long, and the newest answers another. */
async function openLongChat(town: BrowserTown): Promise<PhoneInBrowser> {
  const phone = await town.signIn('alice');
  const { app, inApp, reload } = phone;
  await inApp(async ({ databases }, count) => {
    const database = await databases.open('nuvra.db');
    await database.executeSql(
      `insert into contacts (account, contact_id, uri, uris, name, tags, timestamp)
       values ('alice@alpha.test', 'bob', 'bob@alpha.test', 'bob@alpha.test', 'Bob', 'messages', unixepoch())`,
    );
    await database.executeSql(
      `with recursive numbers (n) as (select 1 union all select n + 1 from numbers where n < ?)
       insert into messages (account, msg_id, from_uri, to_uri, direction, content_type, category, content, received,
         timestamp, unix_timestamp)
       select 'alice@alpha.test', 'stored' || n, 'bob@alpha.test', 'alice@alpha.test', 'incoming', 'text/plain', 'text',
         'Number ' || n || iif(n % 3, '', replace(hex(zeroblob(n % 50)), '00', ' and more')), 2,
         '"' || strftime('%Y-%m-%dT%H:%M:%fZ', 1700000000 + n * 600, 'unixepoch') || '"', 1700000000 + n * 600
       from numbers`,
      [count],
    );
    const reply = { messageId: `stored${count}`, metadataId: 'r', action: 'reply', value: `stored${count - 91}` };
    await database.executeSql(
      `insert into messages (account, msg_id, related_msg_id, from_uri, to_uri, direction, content_type, content,
         timestamp, unix_timestamp)
       values ('alice@alpha.test', 'r', ?, 'bob@alpha.test', 'alice@alpha.test', 'incoming',
         'application/nuvra-message-metadata', ?, '"2023-12-01T00:00:00Z"', 1701388800)`,
      [reply.messageId, JSON.stringify(reply)],
    );
  }, MESSAGES);
  await reload();
  await app.getByText('Bob').first().click();
  await app.getByText(`Number ${MESSAGES}`).waitFor();
  return phone;
}

test('a long chat grows at both ends while what is read stays in its place, and all of it can be reached', async () => {
  const town = await openTown();
  const { app, page } = await openLongChat(town);
  const button = (name: string): Locator => app.getByRole('button', { name });
  const placeOf = (text: string): Promise<unknown> => app.getByText(text, { exact: true }).boundingBox();
  const scrollUp = async (): Promise<void> => {
    await page.mouse.move(200, 600);
    await page.mouse.wheel(0, -600);
  };
  await scrollUp();
  await button('Newest message').waitFor();
  const [reading, reads] = [`Number ${MESSAGES - 11}`, await placeOf(`Number ${MESSAGES - 11}`)];
  const [sender, receiver] = ['bob@alpha.test', 'alice@alpha.test'];
  await town.server.controls.injectMessage({ sender, receiver, contentType: 'text/plain', content: 'Are you there?' });
  await app.getByText('Are you there?').waitFor({ state: 'attached' });
  expect(await placeOf(reading)).toEqual(reads);

  await button('Oldest message').click();
  await button('Load earlier messages').hover();
  const uppermost = app.getByText(/^Number \d+$/).first();
  const oldest = await uppermost.innerText();
  const place = await placeOf(oldest);
  await button('Load earlier messages').click();
  await expect.poll(() => uppermost.innerText()).not.toBe(oldest);
  expect(await placeOf(oldest)).toEqual(place);

  await button('Newest message').click();
  const answered = `Number ${MESSAGES - 91}`;
  await button(`Answers: ${answered}`).click();
  await app.getByText(answered, { exact: true }).waitFor();
  await button('Newest message').click();
  await button('Newest message').waitFor({ state: 'hidden' });

  await button('Search messages').click();
  await app.getByRole('radio', { name: '2023 (3.0k)' }).click();
  await app.getByText(`Number ${MESSAGES}`).waitFor();
  await scrollUp();
  await button('Oldest message').click();
  await app.getByText('Number 1', { exact: true }).waitFor();
  expect(await app.getByRole('listitem').count()).toBeLessThan(80);
});

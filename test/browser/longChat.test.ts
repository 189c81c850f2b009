import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { addressOf } from '../kit/people';
import { hasSettled, openFromList } from './atThePhone';
import type { PhoneInBrowser } from './openPhone';
import { type BrowserTown, openTown } from './openTown';

const [ALICE, BOB] = [addressOf('alice'), addressOf('bob')];
const MESSAGES = 3000;

/** Bob has written to alice for weeks. "Number 1" is his oldest text, some are long, and the newest answers another. */
async function openLongChat(town: BrowserTown): Promise<PhoneInBrowser> {
  const phone = await town.signIn('alice');
  const { app, inApp, reload } = phone;
  await hasSettled(app);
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

/** Runs in the page. */
const shareInSight = (element: Element): Promise<number> =>
  new Promise((seen) => new IntersectionObserver(([one]) => seen(one!.intersectionRatio)).observe(element));

/** Texts of bob over two years, three on one day of each week. "Text 1" is the oldest. */
async function writeForTwoYears({ server }: BrowserTown): Promise<void> {
  for (let week = 0; week < 100; week++) {
    for (const minute of [1, 2, 3]) {
      const timestamp = new Date(2024, 2, 5 + 7 * (week - 50), 12, minute).toISOString();
      const content = `Text ${3 * week + minute}`;
      await server.controls.injectMessage({
        sender: BOB,
        receiver: ALICE,
        contentType: 'text/plain',
        content,
        timestamp,
      });
    }
  }
}

test('a search lists as many messages of a year, a month or a day as it promises, and ends at the newest', async () => {
  const town = await openTown();
  await writeForTwoYears(town);
  const { app, page } = await town.signIn('alice');
  await openFromList(app, 'Text 300');
  await app.getByRole('textbox', { name: 'Message' }).waitFor();
  await page.setViewportSize({ width: 390, height: 9000 }); // all of a year in sight
  const listed = (): Promise<number> => app.getByRole('group', { name: /message/i }).count();

  await app.getByRole('button', { name: 'Search messages' }).click();
  for (const [period, count] of [
    ['2024', 159],
    ['Mar 2024', 12],
    ['5 Mar', 3],
  ] as const) {
    await app.getByRole('radio', { name: `${period} (${count})`, exact: true }).click();
    await expect.poll(listed).toBe(count);
  }
  await app.getByRole('button', { name: 'Close search' }).click();
  await app.getByText('Text 300').waitFor();
});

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
  await town.server.controls.injectMessage({
    sender: BOB,
    receiver: ALICE,
    contentType: 'text/plain',
    content: 'Are you there?',
  });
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
  await button('Newest message').waitFor({ state: 'hidden' });

  await button('Search messages').click();
  await app.getByRole('radio', { name: '2023 (3.0k)' }).click();
  await app.getByText(`Number ${MESSAGES}`).waitFor();
  await scrollUp();
  await button('Oldest message').click();
  await app.getByText('Number 1', { exact: true }).waitFor();
  expect(await app.getByRole('listitem').count()).toBeLessThan(80);
});

test('what was answered comes into sight as a whole, and one tap leads back to the newest message', async () => {
  const { app } = await openLongChat(await openTown());
  const answered = `Number ${MESSAGES - 91}`;
  await app.getByRole('button', { name: `Answers: ${answered}` }).click();
  const question = app.getByRole('group', { name: /message/i }).filter({ hasText: answered });
  await expect.poll(() => question.evaluate(shareInSight)).toBe(1);
  await app.getByRole('button', { name: 'Newest message' }).click();
  await expect.poll(() => app.getByText(`Number ${MESSAGES}`).evaluate(shareInSight)).toBe(1);
});

test('the way to the newest message does not end where another one comes in between', async () => {
  const { server, ...town } = await openTown();
  const { app, page } = await openLongChat({ server, ...town });
  await page.mouse.move(200, 600);
  await page.mouse.wheel(0, -700);
  const newest = app.getByRole('button', { name: 'Newest message' });
  await newest.click();
  for (let number = 1; number <= 10; number++) {
    const content = `One more: ${number}`;
    await server.controls.injectMessage({ sender: BOB, receiver: ALICE, contentType: 'text/plain', content });
  }
  await app.getByText('One more: 10').waitFor();
  await newest.waitFor({ state: 'hidden' });
});

import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import type { PhoneInBrowser } from './openPhone';
import { openTown } from './openTown';

interface Writer extends PhoneInBrowser {
  write(text: string): Promise<void>;
  /** The texts of the open chat, from top to bottom, as their bubbles show them. */
  bubbles(): Promise<string[]>;
  bubble(text: string): Locator;
  button(name: string): Locator;
}

/** On a phone where somebody is signed in. */
async function openChat(phone: PhoneInBrowser, peer: string): Promise<Writer> {
  const { app } = phone;
  const button = (label: string): Locator => app.getByRole('button', { name: label, exact: true });
  const field = app.getByRole('textbox', { name: 'Message' });
  await app.getByRole('searchbox').fill(peer);
  await button('Chat').click();
  await field.waitFor();
  const all = app.getByRole('group', { name: /message/i });
  return {
    ...phone,
    button,
    bubble: (text) => all.filter({ hasText: text }),
    bubbles: () => all.allInnerTexts(),
    async write(text) {
      await field.fill(text);
      await field.press('Enter');
    },
  };
}

async function talk(): Promise<[Writer, Writer]> {
  const { signIn } = await openTown();
  const [alice, bob] = await Promise.all([signIn('alice'), signIn('bob')]);
  return Promise.all([openChat(alice, 'bob'), openChat(bob, 'alice')]);
}

test('a message is answered by a swipe, and both see what the answer is about', async () => {
  const [alice, bob] = await talk();
  await alice.write('Lunch at 12?');
  const question = (await bob.bubble('Lunch at 12?').boundingBox())!;
  const swipe = async (points: number): Promise<void> => {
    const [x, y] = [question.x + 20, question.y + 20];
    await bob.page.mouse.move(x, y);
    await bob.page.mouse.down();
    await bob.page.mouse.move(x + points, y, { steps: 10 });
    await bob.page.mouse.up();
  };
  await swipe(50);
  expect(await bob.button('Cancel reply').count()).toBe(0);
  await swipe(60);
  await bob.button('Cancel reply').waitFor();
  const takesFingerBeside = (cross: HTMLElement): boolean => {
    const { bottom, height, left, right, top, width } = cross.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    const beside = [
      [left - 4, y],
      [right + 4, y],
      [x, top - 4],
      [x, bottom + 4],
    ] as const;
    return beside.every((place) => cross.contains(document.elementFromPoint(...place)));
  };
  expect(await bob.button('Cancel reply').evaluate(takesFingerBeside)).toBe(true);

  await bob.controls.connect('none');
  await bob.write('Yes');
  await expect.poll(() => bob.bubble('Yes').innerText()).toContain('🕓');
  await bob.controls.connect('wifi');
  await expect.poll(() => bob.bubble('Yes').innerText()).toContain('✓✓');
  await expect.poll(() => alice.bubble('Yes').innerText()).toMatch(/^Lunch at 12\?\s+Yes/);
});

test('a message is held, and gets a reaction', async () => {
  const [alice, bob] = await talk();
  await alice.write('Lunch at 12?');
  const question = (await bob.bubble('Lunch at 12?').boundingBox())!;
  const finger = await bob.page.context().newCDPSession(bob.page);
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints: { x: number; y: number }[]): Promise<unknown> =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', [{ x: question.x + 20, y: question.y + 20 }]);
  await bob.button('React with 👍').waitFor();
  await touch('touchEnd', []);
  await bob.button('React with 👍').click();
  await expect.poll(() => alice.bubble('👍').innerText()).toMatch(/^Lunch at 12\?\s+👍/);
});

/** In milliseconds, as the phone has stored it. */
const writtenAt = ({ inApp }: Writer, content: string): Promise<number> =>
  inApp(async ({ databases }, text) => {
    const database = await databases.open('nuvra.db');
    const { rows } = await database.executeSql('select timestamp from messages where content = ?', [text]);
    return Date.parse(JSON.parse(String(rows.item(0)['timestamp'])));
  }, content);

test("an edited text takes the old one's place on both phones, and goes from both when it is deleted", async () => {
  const [alice, bob] = await talk();
  await bob.write('Hi');
  await alice.bubble('Hi').waitFor();
  await alice.write('Helo');
  await bob.bubble('Helo').waitFor();
  const then = await writtenAt(alice, 'Helo');

  await alice.bubble('Helo').click({ button: 'right' });
  await alice.button('More actions').click();
  await alice.button('Edit').click();
  const dialog = alice.app.getByRole('dialog');
  await dialog.getByRole('textbox').fill('Hello');
  await alice.button('Save').click();
  for (const { bubbles } of [alice, bob])
    await expect.poll(bubbles).toEqual([expect.stringMatching(/^Hi/), expect.stringMatching(/^Hello/)]);
  // Where the chat is open, the other phone puts below what it shows already whatever comes after it.
  expect((await writtenAt(alice, 'Hello')) - then).toBeLessThan(100);

  await alice.bubble('Hello').click();
  await alice.button('More actions').click();
  await alice.button('Delete').click();
  expect(await alice.app.getByRole('switch', { name: 'Also delete those sent for Bob' }).isChecked()).toBe(true);
  await alice.button('Delete message').click();
  for (const { bubbles } of [alice, bob]) await expect.poll(bubbles).toEqual([expect.stringMatching(/^Hi/)]);
});

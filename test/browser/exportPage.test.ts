import { expect, test } from 'vitest';
import { choose } from './atThePhone';
import { openTown } from './openTown';

test('who has accepted the certificate of a phone can save what its page lists', async () => {
  const { signIn } = await openTown();
  const alice = await signIn('alice');
  await choose(alice.app, 'Storage...', 'Export data...');
  const offered = async (what: string): Promise<string> =>
    (await alice.app.getByRole('button', { name: `Copy: ${what}` }).innerText()).split('\n')[1]!;

  const page = await alice.page.context().newPage();
  await page.goto(await offered('Open in your browser')).catch(() => undefined); // Chromium shows its warning instead
  for (const button of ['#details-button', '#proceed-link']) await page.click(button);
  await page.getByRole('textbox').fill(await offered('Auth key'));
  await page.getByRole('button', { name: 'Unlock' }).click();
  await page.getByRole('button', { name: /Contacts/ }).click();
  const [saved] = await Promise.all([page.waitForEvent('download'), page.getByText('contacts.json').click()]);
  expect([saved.suggestedFilename(), await saved.failure()]).toEqual(['contacts.json', null]);
});

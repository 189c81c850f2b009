import type { FrameLocator } from 'playwright';

/** What people do in the app, whatever page shows it. */

export async function signIn(app: FrameLocator, name: string, password: string): Promise<void> {
  await app.getByLabel('SIP address').fill(name);
  await app.getByLabel('Password', { exact: true }).fill(password);
  await app.getByRole('button', { name: 'Sign In' }).click();
}

/** Signed in, with the contacts in sight. */
export async function isAtHome(app: FrameLocator, name: string): Promise<void> {
  await app.getByRole('heading', { name: new RegExp(`^${name}$`, 'i') }).waitFor();
  await app.getByText('Echo test').first().waitFor();
}

/** A new phone notes this once it has caught up. Until then, contacts may move under the finger. */
export const hasSettled = (app: FrameLocator): Promise<void> => app.getByText(/^Account activated on /).waitFor();

/** Opens a chat from the list, by what is written there. */
export async function openFromList(app: FrameLocator, words: string): Promise<void> {
  await hasSettled(app);
  await app.getByText(words).first().click();
}

/** Entry by entry, from the main menu on. */
export async function choose(app: FrameLocator, ...entries: string[]): Promise<void> {
  await app.getByRole('button', { name: 'Menu', exact: true }).click();
  for (const name of entries) await app.getByRole('menuitem', { name }).click();
}

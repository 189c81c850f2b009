import type { Locator } from 'playwright';
import type { PhoneInBrowser } from './openPhone';
import { openTown } from './openTown';

export interface Sender extends PhoneInBrowser {
  button(name: string | RegExp): Locator;
  /** From the library, with a word about them or without one. */
  sendPhotos(photos: Photo[], caption?: string): Promise<void>;
}

export interface Photo {
  width: number;
  height: number;
  color: string;
}

export const photo = (color: string, width = 400, height = 300): Photo => ({ color, width, height });

export async function openChat(phone: PhoneInBrowser, peer: string): Promise<Sender> {
  const { app, page } = phone;
  // A busy computer takes so long that the app asks for more rights in the middle.
  await page.evaluate(() => {
    const { answer, setDoNotDisturb, whenAsked } = window.phone.controls;
    setDoNotDisturb({ isAppTrusted: true });
    void whenAsked('alert').then((question) => answer(question, 0));
    void whenAsked('permission').then((question) => answer(question, 'denied'));
  });
  const button = (name: string | RegExp): Locator => app.getByRole('button', { name, exact: true });
  const field = app.getByRole('textbox', { name: 'Message' });
  await app.getByRole('searchbox').fill(peer);
  await button('Chat').click();
  await field.waitFor();
  return {
    ...phone,
    button,
    async sendPhotos(photos, caption = '') {
      await button('Attach photos or videos').click();
      await page.evaluate(async (wanted) => {
        const { answer, whenAsked } = window.phone.controls;
        const draw = async ({ color, height, width }: Photo, place: number): Promise<object> => {
          const canvas = new OffscreenCanvas(width, height);
          const pen = canvas.getContext('2d')!;
          pen.fillStyle = color;
          pen.fillRect(0, 0, width, height);
          pen.fillStyle = 'white';
          pen.fillRect(width / 10, height / 10, width / 4, height / 20);
          return {
            name: `${place}.jpg`,
            type: 'image/jpeg',
            content: await canvas.convertToBlob({ type: 'image/jpeg' }),
          };
        };
        answer(await whenAsked('library'), (await Promise.all(wanted.map(draw))) as never);
      }, photos);
      await button('Discard files').waitFor();
      if (caption) await field.fill(caption);
      await button('Send').click();
      await button('Discard files').waitFor({ state: 'detached' });
    },
  };
}

/** Alice and bob, each in the other's chat. */
export async function twoInTheirChat(): Promise<[Sender, Sender]> {
  const { signIn } = await openTown();
  const [alice, bob] = await Promise.all([signIn('alice'), signIn('bob')]);
  return Promise.all([openChat(alice, 'bob'), openChat(bob, 'alice')]);
}

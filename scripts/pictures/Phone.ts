import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type FrameLocator, type Page } from 'playwright';
import { findBrowser } from '../findBrowser';

const SCREEN = { width: 390, height: 844 };
const PERMISSIONS = [
  'bluetooth',
  'camera',
  'display-over-apps',
  'location',
  'location-always',
  'microphone',
  'notifications',
  'phone-numbers',
] as const;

/** Somebody's phone, in a browser of its own: each has one camera. */
export class Phone {
  private constructor(
    readonly page: Page,
    readonly close: () => Promise<void>,
  ) {}

  /** `film` is what its camera sees: JPEGs, one after the other. */
  static async open(url: string, film: Buffer): Promise<Phone> {
    const folder = await mkdtemp(join(tmpdir(), 'nuvra-pictures-'));
    const camera = join(folder, 'camera.mjpeg');
    await writeFile(camera, film);
    const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
      executablePath: findBrowser(),
      viewport: SCREEN,
      deviceScaleFactor: 2,
      args: [
        '--use-fake-device-for-media-stream=display-media-type=browser',
        `--use-file-for-fake-video-capture=${camera}`,
        '--use-fake-ui-for-media-stream',
        '--autoplay-policy=no-user-gesture-required',
        '--disable-features=WebRtcHideLocalIpsWithMdns',
      ],
    });
    const page = context.pages()[0]!;
    await page.goto(url);
    await page.waitForFunction(() => window.phone?.controls.view().appState === 'active');
    await page.evaluate((permissions) => {
      const { controls } = window.phone;
      for (const permission of permissions) controls.setPermission(permission, 'granted');
      controls.setPermission('contacts', 'blocked');
      controls.setDoNotDisturb({ isAppTrusted: true });
      controls.setPosition({ latitude: 47.0517, longitude: 8.3074, accuracy: 5 }); // an old bridge
    }, PERMISSIONS);
    return new Phone(page, async () => {
      await context.close();
      await rm(folder, { recursive: true, force: true });
    });
  }

  get app(): FrameLocator {
    return this.page.frameLocator('iframe[title="Nuvra"]');
  }

  press(name: string): Promise<void> {
    return this.app.getByRole('button', { name, exact: true }).last().click();
  }

  async signIn(name: string, password: string): Promise<void> {
    await this.app.getByLabel('SIP address').fill(name);
    await this.app.getByLabel('Password', { exact: true }).fill(password);
    await this.press('Sign In');
    await this.app.getByText(/^Account activated on /).waitFor();
  }

  async openChat(name: string): Promise<void> {
    await this.app.getByRole('searchbox').fill(name);
    await this.press('Chat');
    await this.app.getByRole('textbox', { name: 'Message' }).waitFor();
  }

  /** In a room: until then, an initial takes the place of somebody's picture. */
  async sees(name: string): Promise<void> {
    const tile = this.app.getByRole('group', { name });
    await tile.locator('video').waitFor();
    await tile.getByText(/^\w$/).waitFor({ state: 'detached' });
  }

  /** As it is seen, in a frame. */
  async photograph(file: string): Promise<void> {
    const screen = (await this.page.screenshot()).toString('base64');
    const desk = await this.page.context().newPage();
    await desk.setContent(
      `<body style="margin: 0"><img src="data:image/png;base64,${screen}" width="${SCREEN.width}"
        style="display: block; border: 10px solid #14171c; border-radius: 46px">`,
    );
    await desk.locator('img').screenshot({ path: file, omitBackground: true });
    await desk.close();
    console.log(file);
  }

  reads(text: string): Promise<void> {
    return this.app.getByText(text).first().waitFor();
  }

  async write(text: string): Promise<void> {
    const field = this.app.getByRole('textbox', { name: 'Message' });
    await field.fill(text);
    await field.press('Enter');
    await field.blur(); // while somebody types, the buttons above the chat make room
  }
}

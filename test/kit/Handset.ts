import { expect } from 'vitest';
import type { PhoneControls } from '../../phone/controls';
import type { PhoneBody } from '../../phone/PhoneBody';
import type { Nuvra } from '../../src/core/Nuvra';
import type { Phone } from '../../src/platform/phone';
import { type OpenApp, openApp } from '../openApp';
import { addressOf, type Name } from './people';

const WAIT = { interval: 5 };

/** A phone in somebody's hand. It stays on while the app comes and goes. */
export class Handset {
  private app: OpenApp | null = null;
  private opening: Promise<OpenApp> | null = null;

  constructor(
    readonly owner: Name,
    private readonly body: PhoneBody,
  ) {}

  get address(): string {
    return addressOf(this.owner);
  }

  /** The root of the app: another one after each start. */
  get nuvra(): Nuvra {
    return this.running().nuvra;
  }

  /** What the app sees of the phone: its files, its stored values. */
  get platform(): Phone {
    return this.running().run.phone;
  }

  /** Everything that can be done to the phone itself. */
  get phone(): PhoneControls {
    return this.body.controls;
  }

  /** All that the app shows. */
  text(): string {
    return this.app?.text() ?? '';
  }

  /** In base64, as the app shows it; null for somebody who has none. */
  async pictureOf(address: string): Promise<string | null> {
    const file = this.running().pictureOf(address);
    return file && this.platform.files.readBase64(file);
  }

  loseNetwork(): void {
    this.phone.connect('none');
  }

  regainNetwork(): void {
    this.phone.connect('wifi');
  }

  /** The phone itself may have begun to open it. */
  async open(): Promise<void> {
    if (this.app) return;
    this.opening ??= openApp(this.body);
    this.app = await this.opening;
    this.opening = null;
  }

  /** The phone starts the app when a call wants it, or a tap on a notice. */
  async opens(): Promise<void> {
    await expect.poll(() => this.app, WAIT).not.toBeNull();
  }

  close(): void {
    this.app?.close();
    this.app = null;
  }

  /** As a phone does that needs the memory: the app can't tidy up. */
  kill(): void {
    this.app?.kill();
    this.app = null;
  }

  /** For good. */
  putAway(): void {
    this.close();
    this.body.switchOff();
  }

  async reopen(): Promise<void> {
    this.close();
    await this.open();
  }

  /** Signed in, also after the next start. */
  async registered(): Promise<void> {
    await expect.poll(() => this.nuvra.state.registrationState, WAIT).toBe('registered');
    await this.nuvra._accountTurns.settled();
  }

  async shows(text: string | RegExp): Promise<void> {
    await expect.poll(() => this.text(), WAIT).toMatch(text);
  }

  private running(): OpenApp {
    if (!this.app) throw new Error(`The app of ${this.owner} is closed`);
    return this.app;
  }
}

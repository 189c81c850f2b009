import { createRef } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, vi } from 'vitest';
import type { PhoneBody } from '../phone/PhoneBody';
import type { App } from '../src/core/App';
import type { Nuvra } from '../src/core/Nuvra';
import type { Phone } from '../src/platform/phone';
import { type RunOfApp, startRun } from './memoryPhone';

// The first load compiles the whole app. Here that time is charged to no test.
await import('../src/core/App');

export interface OpenApp {
  /** The present root: another one after each sign-out. */
  readonly nuvra: Nuvra;
  run: RunOfApp;
  text(): string;
  /** The file of a contact's picture. */
  pictureOf(address: string): string | null;
  /** The root gives everything back, for which its run goes on until the next one starts. */
  unmount(): void;
  /** Closes the app in order. What is still underway ends with the run, and never meets the closed database. */
  close(): void;
  /** Ends the run first, as a phone does that needs the memory. */
  kill(): void;
}

/** Starts the app on a phone, with modules of its own, as a frame in the browser has: two phones fit into one test. */
export async function openApp(body: PhoneBody, lend = (phone: Phone): Phone => phone): Promise<OpenApp> {
  vi.resetModules();
  const { usePhone } = await import('../src/platform/phone');
  const run = startRun(body);
  usePhone(lend(run.phone));
  const [{ prepareApp }, { App }] = await Promise.all([import('../src/core/entry'), import('../src/core/App')]);
  const { avatarPhotoFor } = await import('../src/addressbook/avatarStore');
  prepareApp();
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  const made = createRef<App>();
  root.render(<App ref={made} />);
  await expect.poll(() => made.current?.nuvra._loaded, { interval: 5 }).toBe(true);
  const unmount = (): void => {
    root.unmount();
    place.remove();
  };
  const app = made.current!;
  return {
    get nuvra() {
      return app.nuvra;
    },
    run,
    text: () => place.textContent,
    pictureOf: (address) => avatarPhotoFor({ uri: address }),
    unmount,
    close: () => {
      unmount();
      run.end();
    },
    kill: () => {
      run.end();
      unmount();
    },
  };
}

import { act, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { PaperProvider } from 'react-native-paper';
import { expect } from 'vitest';
import type { PhoneBody } from '../phone/PhoneBody';
import { paperSettings } from '../src/core/ui/paperSettings';
import { usePhone } from '../src/platform/phone';
import { memoryPhone, startRun } from './memoryPhone';

export interface Drawn {
  phone: PhoneBody;
  /** Draws the same place again, as its owner does with new properties. */
  draw(screen: ReactNode): Promise<void>;
  /** All that can be read, dialogs included. */
  text(): string;
  /** What a screen reader calls by this name: a button, a link, a switch, a field. */
  find(name: string): HTMLElement | null;
  press(name: string): Promise<void>;
  type(field: string, text: string): Promise<void>;
  /** For what the phone does, and for time that passes. */
  settle(happening: () => unknown): Promise<void>;
  /** For answers that take their time. */
  waitFor(text: string): Promise<void>;
  leave(): Promise<void>;
}

/** Lets React finish before anybody looks. */
async function settle(happening: () => unknown): Promise<void> {
  const isInsideAct = (is: boolean): unknown => Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: is });
  isInsideAct(true);
  try {
    await act(async () => void (await happening()));
  } finally {
    isInsideAct(false);
  }
}

/** Draws one screen or dialog as the app on a phone would, and uses it as a person does. */
export async function drawOnPhone(screen: ReactNode, phone = memoryPhone('alice')): Promise<Drawn> {
  const run = startRun(phone);
  usePhone(run.phone);
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const draw = (next: ReactNode): Promise<void> =>
    settle(() => root.render(<PaperProvider settings={paperSettings}>{next}</PaperProvider>));
  const find = (name: string): HTMLElement | null =>
    [...document.querySelectorAll<HTMLElement>('[aria-label]')].find(
      (one) => one.getAttribute('aria-label') === name,
    ) ?? null;
  const get = (name: string): HTMLElement => {
    const found = find(name);
    if (!found) throw new Error(`Nothing here is called "${name}": ${document.body.textContent}`);
    return found;
  };
  await draw(screen);
  return {
    phone,
    draw,
    find,
    settle,
    text: () => document.body.textContent,
    press: (name) => settle(() => get(name).click()),
    type: (field, text) =>
      settle(() => {
        const input = get(field);
        Object.getOwnPropertyDescriptor(Object.getPrototypeOf(input), 'value')!.set!.call(input, text);
        input.dispatchEvent(new Event('input', { bubbles: true }));
      }),
    waitFor: (text) =>
      expect
        .poll(async () => {
          await settle(() => new Promise((later) => setTimeout(later, 10)));
          return document.body.textContent;
        })
        .toContain(text),
    leave: async () => {
      await settle(() => root.unmount());
      run.end();
      document.body.replaceChildren();
    },
  };
}

import { createRoot } from 'react-dom/client';
import { expect, vi } from 'vitest';
import type { PhoneBody } from '../phone/PhoneBody';
import type { Nuvra } from '../src/core/Nuvra';
import { startRun } from './memoryPhone';

export interface OpenApp {
  nuvra: Nuvra;
  text(): string;
  kill(): void;
}

/** Starts the app on a phone, with modules of its own, as a frame in the browser has: two phones fit into one test. */
export async function openApp(body: PhoneBody): Promise<OpenApp> {
  vi.resetModules();
  const [{ App }, { usePhone }] = await Promise.all([import('../src/core/start'), import('../src/platform/phone')]);
  const run = startRun(body);
  usePhone(run.phone);
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  const nuvra = await new Promise<Nuvra>((ready) =>
    root.render(
      <App
        ref={(made) => {
          if (made) ready(made);
        }}
      />,
    ),
  );
  await expect.poll(() => nuvra.state.ready, { interval: 5 }).toBe(true);
  return {
    nuvra,
    text: () => place.textContent,
    kill: () => {
      run.end();
      root.unmount();
      place.remove();
    },
  };
}

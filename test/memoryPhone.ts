import { setMaxListeners } from 'node:events';
import { lend, type Realm } from '../phone/lend';
import { memoryGround } from '../phone/memory/memoryGround';
import { PhoneBody } from '../phone/PhoneBody';
import type { PhoneOptions } from '../phone/PhoneOptions';
import { deviceEvents } from '../phone/run/events';
import { runFacilitiesInNode } from '../phone/run/inNode';
import type { Deployment } from '../src/platform/deployment';
import type { Phone } from '../src/platform/phone';

/** A service that no test reaches: the ones that need a server name theirs. */
const nowhere: Deployment = {
  defaultDomain: 'alpha.test',
  conferenceDomain: 'conference.alpha.test',
  configurationServer: 'http://127.0.0.1:9',
  gateway: 'ws://127.0.0.1:9',
  serviceSite: 'http://127.0.0.1:9',
  serverProjectPage: 'http://127.0.0.1:9/project',
  publicUrl: 'http://127.0.0.1:9',
  deleteAccountUrl: 'http://127.0.0.1:9/delete',
  stunServer: 'stun:127.0.0.1:9',
  dnsResolver: 'http://127.0.0.1:9/resolve',
  dnsLookupPage: 'http://127.0.0.1:9/dnslookup.php',
  billingAddress: 'billing@alpha.test',
  supportAddress: 'support@alpha.test',
  storePages: { android: 'http://127.0.0.1:9/android', ios: 'http://127.0.0.1:9/ios' },
  makerSite: 'http://127.0.0.1:9/maker',
  downloadPage: 'http://127.0.0.1:9/download',
  mapTiles: 'http://tiles.test',
};

export interface RunOfApp {
  phone: Phone;
  over: AbortSignal;
  /** Ends the run at once, as a killed app ends. */
  end(): void;
}

/** A phone in memory. It keeps its data while runs of the app come and go; another name is another phone. */
export function memoryPhone(name: string, options: Partial<PhoneOptions> = {}, ground = memoryGround()): PhoneBody {
  return new PhoneBody(ground, { name, deployment: nowhere, permissions: 'granted', ...options });
}

const runs = new WeakMap<PhoneBody, AbortController>();

/**
 * What the app gets when it starts on a phone: give `phone` to `usePhone`. An error that the app's listeners throw fails
 * the test, unless `reportError` takes it.
 */
export function startRun(body: PhoneBody, reportError: (error: unknown) => void = throwLater): RunOfApp {
  runs.get(body)?.abort(); // as a page that is loaded anew ends the run before
  const run = new AbortController();
  setMaxListeners(0, run.signal); // every facility listens for the end
  runs.set(body, run);
  const end = (): void => run.abort();
  const events = deviceEvents(reportError);
  const facilities = body.facilities({ over: run.signal, reportError, emit: events.emit, close: end });
  const realm = globalThis as unknown as Realm;
  const lent = lend(facilities, realm, run.signal, realm); // a dead app must not go on here either
  const { files, network, permissions, device, screenCapture } = lent;
  const { vibrate, showInUse } = body.controls;
  const crash = (): void => body.controls.failApp('crash');
  const isCameraFrozen = (): boolean => body.controls.view().isCameraFrozen;
  const media = { os: device.os, showInUse, screenCapture, isCameraFrozen };
  const needs = { files, network, permissions, events, over: run.signal, vibrate, crash, ...media };
  const own = runFacilitiesInNode(needs);
  return { phone: { ...lent, ...own }, over: run.signal, end };
}

function throwLater(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}

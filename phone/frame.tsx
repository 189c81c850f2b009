import { startNuvra } from '../src/core/start';
import type { Phone } from '../src/platform/phone';
import { keepDoubleTapsTogether } from './browser/doubleTaps';
import { provideEmojis } from './browser/provideEmojis';
import { returnFocus } from './browser/returnFocus';
import { deviceEvents, runFacilities } from './run/inBrowser';
import type {} from './shell/start';

declare global {
  interface Window {
    /** The phone as this run of the app has it: browser tests look here. */
    facilities?: Phone;
  }
}

const over = new AbortController();
window.addEventListener('pagehide', () => over.abort());

const events = deviceEvents(reportError);
const { startRun, controls } = window.parent.phone;
const body = startRun(window, events.emit);
const { files, network, permissions, device, screenCapture } = body;
const { vibrate, showInUse, failApp } = controls;
const run = runFacilities({
  files,
  network,
  permissions,
  os: device.os,
  events,
  over: over.signal,
  vibrate,
  showInUse,
  screenCapture,
  isCameraFrozen: () => controls.view().isCameraFrozen,
  crash: () => failApp('crash'),
});

void provideEmojis();
keepDoubleTapsTogether();
returnFocus();
window.facilities = { ...body, ...run };
startNuvra(window.facilities, document.querySelector('#root')!);

import { startNuvra } from '../src/core/start';
import { deviceEvents, runFacilities } from './run';
import type {} from './shell/start';

const over = new AbortController();
window.addEventListener('pagehide', () => over.abort());

const events = deviceEvents(reportError);
const { startRun, controls } = window.parent.phone;
const body = startRun(window, events.emit);
const { files, network } = body;
const run = runFacilities({ files, network, events, over: over.signal, vibrate: controls.vibrate });

startNuvra({ ...body, ...run }, document.querySelector('#root')!);

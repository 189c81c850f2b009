import { startGuest } from '../src/guest/start';
import type { Network } from '../src/platform/network';
import type { Phone } from '../src/platform/phone';
import { cryptoPrimitives } from './run/crypto';
import { deviceEvents } from './run/events';
import { httpClient, send } from './run/http';
import { browserMedia } from './run/media/browser/browserMedia';
import { MediaEngine } from './run/media/MediaEngine';
import { workerTimers } from './run/workerTimers';
import { loadDeployment } from './shell/loadDeployment';

const over = new AbortController();
window.addEventListener('pagehide', () => over.abort());

/** A browser on its own: no switch cuts its network. */
const network: Network = {
  state: () => ({ type: 'other', connected: true, internetReachable: true, ipAddress: null }),
  onState: (changed) => {
    changed(network.state());
    return { remove: () => undefined };
  },
  openSocket(url, events) {
    const socket = new WebSocket(url);
    socket.onopen = () => events.open?.();
    socket.onmessage = ({ data }) => events.message?.(String(data));
    socket.onerror = () => events.error?.(`No connection to ${url}`);
    socket.onclose = ({ code, reason }) => events.close?.({ code, reason });
    return { send: (text) => socket.send(text), close: () => socket.close() };
  },
};

/** The browser asks its owner by itself. */
const permissions = { request: async () => 'granted' } as unknown as Phone['permissions'];

/** As much of a phone as somebody needs who only wants to call. */
const phone = {
  deployment: await loadDeployment(),
  network,
  http: httpClient(network, over.signal, send),
  timers: workerTimers(),
  events: deviceEvents(reportError),
  crypto: cryptoPrimitives,
  webrtc: new MediaEngine(
    browserMedia(() => false),
    {
      os: 'android',
      network,
      permissions,
      over: over.signal,
      showInUse: () => undefined,
      screenCapture: {
        getDisplayMedia: () => Promise.reject(new Error('Guests only call')),
        showBroadcastPicker: null,
      },
    },
  ),
} as unknown as Phone;

startGuest(phone, decodeURIComponent(location.pathname), document.querySelector('#root')!);

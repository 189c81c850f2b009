import { startGuest } from '../src/guest/start';
import type { Network } from '../src/platform/network';
import type { Phone } from '../src/platform/phone';
import { cryptoPrimitives } from './run/crypto';
import { deviceEvents } from './run/events';
import { httpClient, send } from './run/http';
import { play } from './run/media/browser/play';
import { MediaEngine } from './run/media/MediaEngine';
import type { MediaGround } from './run/media/MediaGround';
import { watchPictures } from './run/media/watchPictures';
import { workerTimers } from './run/workerTimers';
import { loadDeployment } from './shell/loadDeployment';

/** Each visit closes what it has opened, and a page that the browser brings back must work again. */
const never = new AbortController().signal;

/** From this code the server knows that nobody comes back. A lost line has none. */
const HUNG_UP = 1000;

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
    return { send: (text) => socket.send(text), close: () => socket.close(HUNG_UP) };
  },
};

/** The browser asks its owner by itself. */
const permissions = { request: async () => 'granted' } as unknown as Phone['permissions'];

/** Only what every browser has: a phone's camera and its lost networks take more. */
const media: MediaGround = {
  capture: (wanted) => navigator.mediaDevices.getUserMedia(wanted),
  devices: () => navigator.mediaDevices.enumerateDevices(),
  connect(configuration) {
    const connection = new RTCPeerConnection(configuration);
    watchPictures(connection);
    return connection;
  },
  createStream: (tracks) => new MediaStream(tracks),
  silence: () => undefined,
  play,
};

/** As much of a phone as somebody needs who only wants to call. */
const phone = {
  deployment: await loadDeployment(),
  network,
  http: httpClient(network, never, send),
  timers: workerTimers(),
  events: deviceEvents(reportError),
  crypto: cryptoPrimitives,
  webrtc: new MediaEngine(media, {
    os: 'android',
    network,
    permissions,
    over: never,
    showInUse: () => undefined,
    screenCapture: {
      getDisplayMedia: () => Promise.reject(new Error('Guests only call')),
      showBroadcastPicker: null,
    },
  }),
} as unknown as Phone;

window.addEventListener('pagehide', () => phone.events.emit('pageLeft'));
startGuest(phone, decodeURIComponent(location.pathname), document.querySelector('#root')!);

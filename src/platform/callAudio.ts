export type CallAudioRoute = 'earpiece' | 'speaker' | 'headset' | 'bluetooth';

/** The phone's sound during calls. Below Android 12 it also chooses where the sound goes. */
export interface CallAudio {
  start(): void;
  /** The busy tone goes on for some seconds by itself. */
  stop(withBusyTone?: boolean): void;
  setRoute(route: CallAudioRoute): void;
  forceSpeaker(isForced: boolean): void;
  startRingback(): void;
  stopRingback(): void;
  stopRingtone(): void;
  /** While it runs, the event "Proximity" tells {isNear}. */
  startProximitySensor(): void;
  stopProximitySensor(): void;
  /** Dark at the ear. */
  turnScreen(on: boolean): void;
  keepScreenOn(on: boolean): void;
}

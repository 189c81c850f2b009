import type { Subscription } from './subscription';

/** What a push says. All of it comes from outside. */
export type PushPayload = Partial<
  Record<
    | 'event'
    | 'session-id'
    | 'media-type'
    | 'from_uri'
    | 'from_display_name'
    | 'to_uri'
    | 'account'
    | 'message_id'
    | 'content'
    | 'content_type',
    string
  >
>;

export interface PushMessage {
  data: PushPayload;
  notification: { title?: string; body?: string };
}

/** Pushes that reach the app itself. What comes before it listens waits for it. */
export interface Push {
  requestPermission(): Promise<boolean>;
  /** Android. */
  getToken(): Promise<string>;
  /** iOS: the token for calls, at once and whenever it changes. That for messages comes as "apnsToken". */
  onToken(registered: (token: string) => void): Subscription;
  /** Android: every push while the app runs, in front or not. iOS: those for calls, which also start the app. */
  onMessage(pushed: (message: PushMessage) => void): Subscription;
  /** Android: the push behind the notice that has started the app. Told once. */
  launchMessage(): Promise<PushMessage | null>;

  /** iOS: a notice in the phone's tray. */
  presentLocal(text: string): void;
  /** iOS: a push has started this run of the app, and the app hasn't dealt with it yet. */
  wokenByPush(): boolean;
  /** iOS: the app has dealt with the push about this call. */
  handled(callUUID: string): void;
}

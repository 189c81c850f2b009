export interface LocalNotification {
  id?: string;
  title: string;
  body: string;
  subtitle?: string;
  data?: Record<string, string>;
  channelId?: string;
  bigText?: string;
  /** Milliseconds since 1970. */
  timestamp?: number;
}

export interface Notifications {
  createChannel(channel: { id: string; name: string; importance: 'high' | 'default' | 'low' }): Promise<void>;
  display(notification: LocalNotification): Promise<void>;
  setBadge(count: number): void;
}

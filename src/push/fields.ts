import type { Connection } from '../nuvrartc/types';

export const pushFields = () => ({
  /** For messages, and on Android for calls too. */
  pushtoken: null as string | null,
  /** iOS: for calls. */
  pushkittoken: null as string | null,
  /** What the phone was told last of each sender. */
  _lastNativeUnread: new Map<string, number>(),
  /** The user was asked whether pushes may notify, or is about to be. */
  _pushPermissionRequested: false,
  /** Whether the phone lets the app's connections live while its screen is off; "nomodule" where it can't say. */
  _battOptExempt: null as boolean | 'nomodule' | 'error' | null,
});

export const pushOfAccount = () => ({
  /** By which the server reaches the account while the app is closed. */
  pushTokenSent: null as { token: string; connection: Connection | null } | null,
  /** Per sender, when the last notification was shown. */
  outgoingNotifications: new Map<string, number>(),
  /** Takes the cover away from a chat that never finishes opening. */
  _chatOpenWatchdog: null as (() => void) | null,
  _isAskingForDndAccess: false,
});

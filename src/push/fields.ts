export const pushFields = () => ({
  pushtoken: null as string | null,
  pushkittoken: null as string | null,
  _pushAcceptGate: null as { callUUID: string; until: number } | null,
  /** What the phone was told last of each sender. */
  _lastNativeUnread: new Map<string, number>(),
});

export const pushOfAccount = () => ({
  /** The server knows where to reach the account while the app is closed. */
  pushTokenSent: false,
  /** Per sender, when the last notification was shown. */
  outgoingNotifications: new Map<string, number>(),
});

export const pushFields = () => ({
  pushtoken: null as string | null,
  pushkittoken: null as string | null,
  pushTokenSent: false,
  _pushAcceptGate: null as { callUUID: string; until: number } | null,
  /** Per sender, when the last notification was shown. */
  outgoingNotifications: new Map<string, number>(),
  /** What the phone was told last of each sender. */
  _lastNativeUnread: new Map<string, number>(),
});

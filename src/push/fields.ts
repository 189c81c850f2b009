export const pushFields = () => ({
  pushtoken: null as string | null,
  pushkittoken: null as string | null,
  pushTokenSent: false,
  _pushAcceptGate: null as { callUUID: string; until: number } | null,
});

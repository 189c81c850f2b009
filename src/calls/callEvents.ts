import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { userPart } from '../foundation/addressParts';
import { givenName } from '../foundation/givenName';
import { timestampedLog } from '../foundation/log';
import type { IncomingCallAction, IncomingCallPrep } from '../platform/modules';
import { phone } from '../platform/phone';

/** The phone may report the same thing again, live and at the next start. */
const REMEMBERED_FOR_MS = 300_000;

const accepting = new Set(['ACTION_ACCEPT', 'ACTION_ACCEPT_AUDIO', 'ACTION_ACCEPT_VIDEO']);
const refusing = new Set(['REJECT', 'ACTION_REJECT_CALL']);

/** Android raises the card of a call by itself, and tells the app what the user does with it. */
export const callEvents = operations({
  /** From here on; and what was pressed while the app was closed. */
  async getLastCallEvent(): Promise<void> {
    const { CallEventModule } = phone.modules;
    if (!CallEventModule) return;
    this._hear('IncomingCallAction', (root, pressed: IncomingCallAction) => root.callEventHandler(pressed));
    this._hear('IncomingCallPrep', (root, call: IncomingCallPrep) => root.callPrepEventHandler(call));
    try {
      CallEventModule.markRNready();
      const last = await CallEventModule.getLastCallEvent();
      if (last?.callUUID) this.app.tell((root) => root.callEventHandler(last));
    } catch (error) {
      console.warn('Failed to pull pending call event', error);
    }
  },

  /** A push has announced a call: the connection on which it comes must live, and the account be registered there. */
  callPrepEventHandler({ callUUID, event, fromUri }: IncomingCallPrep): void {
    if (!callUUID) return console.warn('A call is announced that has no id');
    if (this._handledPrepCalls.has(callUUID)) return;
    this._rememberCall(this._handledPrepCalls, callUUID);
    const { accountId, accountVerified, connection, password, registrationState } = this.state;
    const state = connection?.state ?? null;
    timestampedLog(`[call] [ui] call_id=${callUUID}`, '00 announced', event, fromUri, state, registrationState);
    if (event === 'incoming_session') this._armFcmWssHealthcheck(callUUID);
    const isReachable = state === 'ready' && registrationState === 'registered';
    if (!isReachable && accountId && accountVerified) this.handleRegistration(accountId, password, 'fcm_prep');
  },

  callEventHandler(pressed: IncomingCallAction): void {
    const { action, autoAnswered, callUUID, event, fromUri, phoneLocked, toUri } = pressed;
    if (!callUUID) return console.warn('A button was pressed for a call that has no id');
    if (this.handledCalls.has(callUUID)) return;
    this._rememberCall(this.handledCalls, callUUID);
    if (refusing.has(action)) return this.callKeepRejectCall(callUUID);
    if (!accepting.has(action)) return;
    // The screen first: it is there when the app comes to the front.
    const route = event === 'incoming_conference_request' ? '/conference' : '/call';
    this.phoneWasLocked = phoneLocked;
    this._openPushAcceptGate(callUUID, route);
    this.changeRoute(route, 'push_launch_accept');
    showCaller(this, pressed);
    this.scheduleBackToForeground('callEventHandler:accept');
    if (autoAnswered) this._noteAutoAnswered(callUUID);
    const video = action === 'ACTION_ACCEPT_VIDEO';
    void this.callKeepAcceptCall(callUUID, { audio: true, video, event, toUri, fromUri });
  },

  _rememberCall(calls: Set<string>, callUUID: string): void {
    calls.add(callUUID);
    this.owned.after(REMEMBERED_FOR_MS, () => calls.delete(callUUID));
  },
});

/** The call itself, which knows them too, is still on its way. */
function showCaller(root: Nuvra, { displayName, fromDisplayName: given, fromUri }: IncomingCallAction): void {
  if (!fromUri || root.callOnScreen) return; // whoever talks to somebody still sees them
  const fromDisplayName = givenName(given);
  const named = fromDisplayName ? root.applyPushDisplayName(fromUri, fromDisplayName, 'pushDisplayName') : null;
  root.setState({
    targetUri: fromUri,
    callContact: named ?? root._callerAt(fromUri),
    remoteDisplayName: chooseCallerName({ displayName, fromDisplayName, fromUri }),
  });
}

/** Some phones put the address where the name belongs. */
export function chooseCallerName({
  displayName,
  fromDisplayName,
  fromUri,
}: Pick<IncomingCallAction, 'displayName' | 'fromDisplayName' | 'fromUri'>): string {
  const user = userPart(fromUri);
  const isGenuine = (name: string): boolean =>
    Boolean(name) && name !== fromUri && name.toLowerCase() !== user.toLowerCase();
  return [displayName, fromDisplayName].find(isGenuine) ?? (displayName || user);
}

import { atDomain, domainOf } from '../foundation/addressParts';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';
import { callsSomebody } from './incomingCalls';

/** Why a call is refused, and what the user reads about it. */
interface Refusal {
  why: string;
  notice?: { title: string; body: string };
  isMissed?: true;
}

export const unwantedCalls = operations({
  /** True for a call, or an invitation, that has been refused: its caller is not welcome, or the user is busy. */
  autoRejectIncomingCall(callUUID: string, caller: string, _room?: string): boolean {
    const refusal = findRefusal(this, callUUID, caller);
    if (!refusal) return false;
    const { isMissed, notice, why } = refusal;
    timestampedLog('Reject [call]', callUUID, 'from', caller, why);
    const isToldAlready = this.callKeeper?.isDecided(callUUID); // a call comes by push and over the connection
    // The server's history marks only people who are in the list. A push may still be that of a room's bridge.
    if (isMissed && this.callKeeper?._calls.has(callUUID) && !this.lookupContact(this._callPeer(caller)))
      void this._reviveDeletedContactForActivity(caller, Date.now(), 'call (missed)').then(() =>
        this.addHistoryEntry(caller, callUUID, 'incoming'),
      );
    this._refuseUnseen(callUUID);
    if (notice && !isToldAlready) this.postSystemNotification(notice.title, { body: notice.body });
    return true;
  },

  /** The same for a call that is here. Some come twice. */
  _refusesCall(call: Call): boolean {
    const { uri } = call.remoteIdentity;
    const why = isFromBridge(this, uri) ? 'duplicates a conference invitation' : null;
    if (!why) return this.autoRejectIncomingCall(call.id, uri);
    timestampedLog('Reject [call]', call.id, why);
    this._refuseUnseen(call.id);
    return true;
  },

  /** For the caller it ends as if the user had pressed the red button; here nothing tells of it. */
  _refuseUnseen(callUUID: string): void {
    const { callKeeper } = this;
    const call = callKeeper?._calls.get(callUUID);
    callKeeper?.dismissCall(callUUID);
    this._unmissedCalls.add(callUUID);
    if (call) {
      if (call.state !== 'terminated') call.terminate();
      this._terminatedCalls.set(callUUID, true);
      callKeeper?.forgetCall(callUUID);
    }
    this.resetStartedByPush('refused');
  },

  /** It stops ringing here, whatever becomes of it, and nobody has missed it. */
  _markDeclined(call: Call): void {
    this.callKeeper?.dismissCall(call.id);
    this._unmissedCalls.add(call.id);
    this._unmissedCalls.add(call._callId);
    if (this._pushAcceptGate?.callUUID === call.id) this._closePushAcceptGate('declined');
  },
});

function findRefusal(root: Nuvra, callUUID: string, caller: string): Refusal | null {
  const { accountId, currentCall } = root.state;
  const isWanted = callsSomebody(root, caller) !== null;
  const refusal = isWanted ? null : root._refusalOf(caller);
  if (refusal === 'blocked') return { why: refusal, notice: { title: 'Call rejected', body: `from ${caller}` } };
  if (refusal === 'blocked domain')
    return { why: refusal, notice: { title: 'Call rejected', body: `from domain ${atDomain(caller)}` } };
  if (refusal) return { why: refusal };
  const peer = currentCall?.remoteIdentity.uri;
  if (accountId && root._isOwnAddress(caller) && peer && root._isOwnAddress(peer))
    return { why: 'a fork of the own call' };
  if (root._terminatedCalls.has(callUUID)) return { why: 'which is over' };
  const isBusy = currentCall !== null && (root.isConference() || (currentCall.state === 'progress' && !isWanted));
  if (!isBusy) return null;
  return { why: 'while the user is busy', notice: { title: 'Missed call from', body: caller }, isMissed: true };
}

/** A room's telephone bridge calls everybody who is invited as well. */
function isFromBridge({ state }: Nuvra, caller: string): boolean {
  const { sipBridge } = state.conferenceSettings;
  const domain = domainOf(caller).split(';')[0]!;
  return typeof sipBridge === 'string' && sipBridge !== '' && sipBridge.toLowerCase() === domain.toLowerCase();
}

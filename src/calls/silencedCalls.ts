import { tellNative } from '../core/nativeModules';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { silencedBy } from './callerRules';
import { clockTime } from './callTexts';
import { markMissed } from './history/callBookkeeping';

type Silence = NonNullable<ReturnType<typeof silencedBy>>;

export const silencedCalls = operations({
  /** Nobody who has this address may disturb now, be it by a call or by an invitation. */
  _isSilenced(address: string): boolean {
    return this._silenceFor(address) !== null;
  },

  /** Silence with them is for good, whatever the bell says. */
  _isMuted(address: string): boolean {
    return silencedBy(this._callersAt(address), {}) !== null;
  },

  _silenceFor(address: string, isPhoneSilent = false): Silence | null {
    return silencedBy(this._callersAt(address), this.state.accountSetting, isPhoneSilent);
  },

  /** Android: the user finds the call among the missed ones, and the caller hears that they are busy. */
  async _handleDndDrop(call: Call, silence: Silence): Promise<void> {
    const caller = call.remoteIdentity.uri;
    timestampedLog('[call] [wss] [drop]', call.id, 'from', caller, silence);
    // The phone has shown a notice itself for a call that a push had announced.
    if (!this._handledPrepCalls.has(call.id))
      tellNative('showSuppressedCallNotification', () =>
        phone.modules.NuvraBridge?.showSuppressedCallNotification(caller, false, silence),
      );
    this._silencedCalls.add(call.id);
    this._refuseUnseen(call.id);
    try {
      await keepMissedCall(this, call);
    } catch (error) {
      timestampedLog('[call]', call.id, 'is not written down:', error);
    }
  },
});

async function keepMissedCall(root: Nuvra, { _callId, id, remoteIdentity: { uri } }: Call): Promise<void> {
  const at = new Date();
  const text = `${clockTime(at)} - Missed call (Do not disturb)`;
  await root.addHistoryEntry(uri, id, 'incoming');
  await markMissed(root, uri, _callId || id, 'missedCallDnd');
  await root._saveCallNote({ peer: uri, text, direction: 'incoming', callId: _callId, at, metadata: null });
  await root.updateHistoryEntry(uri, id, 0, null, 'incoming'); // a mark without a time would go with the next reading
}

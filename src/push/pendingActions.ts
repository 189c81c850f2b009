import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import type { PushPayload } from '../platform/push';
import { phone } from '../platform/phone';
import { isMeantFor, readPush } from './pushPayload';

/** The phone writes here as well while the app is closed. */
const MESSAGE = 'incomingMessage';
const CALL = 'incomingCall:';

/** Only the latest message waits: the others come with the next synchronisation. */
export const keepForLater = (payload: PushPayload): Promise<void> => jsonStore.set(MESSAGE, payload);

export const pendingActions = operations({
  /** What pushes have brought while the app was away. */
  async checkPendingActions(): Promise<void> {
    const { accountId } = this.state;
    if (!accountId) return; // it comes back once somebody is signed in
    for (const key of await phone.keyValue.keys()) {
      if (!this._isSignedIn(accountId)) return;
      if (!key.startsWith(MESSAGE) && !key.startsWith(CALL)) continue;
      try {
        const kept = await jsonStore.get(key);
        // First: should the app end over a record, the next start must not meet it again.
        await phone.keyValue.remove(key);
        if (key.startsWith(MESSAGE)) takeMessage(this, kept);
        else await takeCall(this, key.slice(CALL.length), kept);
      } catch (error) {
        timestampedLog('[push]', key, 'is unreadable and goes:', error);
        await phone.keyValue.remove(key).catch(() => undefined);
      }
    }
  },
});

function takeMessage(root: Nuvra, kept: unknown): void {
  const pushed = readPush(kept);
  if (pushed?.event === 'message' && isMeantFor(root.state.accountId, pushed)) void root._showPushedMessage(pushed);
}

/** A call between two people is offered over the connection again; an invitation is not. */
async function takeCall(root: Nuvra, callUUID: string, kept: unknown): Promise<void> {
  const data = typeof kept === 'object' && kept !== null && 'data' in kept ? kept.data : null;
  const pushed = readPush(data);
  if (pushed?.event !== 'invitation' || !isMeantFor(root.state.accountId, pushed)) return;
  await root._knowsCallers();
  const { from, media, name, room } = pushed;
  root.incomingConference(callUUID, room, from, name, { audio: true, video: media === 'video' }, 'push');
}

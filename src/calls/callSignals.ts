import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import {
  CAPABILITIES,
  MEDIA_LOST,
  POINTER,
  POINTER_ACK,
  POINTER_VISIBILITY,
  SCREEN_SHARING,
  ZRTP_NEGOTIATION,
} from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import type { Call, Message } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { parseCallCapabilities } from './callCapabilities';
import { isTwoPersonCall } from './callKinds';
import { callAgain } from './mediaLoss';

/** Whoever says that nothing arrives, and hangs up, must not be called again: the microphone would be open for them. */
const HANGS_UP_WITHIN_MS = 2000;

type Signal = (root: Nuvra, call: Call, body: Record<string, unknown>, message: Message) => void;

const acceptance = new Map<unknown, boolean>([
  ['request_accept', true],
  ['request_reject', false],
]);

/** What the two sides of a call tell each other beside sound and picture. Without the call it means nothing. */
const signals: ReadonlyMap<string, Signal> = new Map([
  [CAPABILITIES, noteCapabilities],
  [SCREEN_SHARING, followScreenSharing],
  [POINTER, showPointer],
  [
    POINTER_ACK,
    (_root, { id: callId }, { t }) => {
      if (typeof t === 'number') phone.events.emit('nuvraPointerAck', { callId, t });
    },
  ],
  [
    POINTER_VISIBILITY,
    (_root, { id: callId }, { inApp }) => {
      if (typeof inApp === 'boolean') phone.events.emit('nuvraPointerVisibility', { callId, inApp });
    },
  ],
  [MEDIA_LOST, callAgainUnlessOver],
  [
    ZRTP_NEGOTIATION,
    (root, call, _body, { content, sender }) => {
      const { account, keys } = root.state;
      root.dispatchIncomingZrtp(call, account, root.lookupContact(sender.uri), keys, content);
    },
  ],
]);

export const callSignals = operations({
  /** Answers whether the message was one: it must not wait for chat messages that came before. */
  _takeCallSignal(message: Message): boolean {
    const signal = signals.get(message.contentType);
    if (!signal) return false;
    const call = this._findActiveCallForUri(message.sender.uri);
    if (!call || this.isBlockedUri(message.sender.uri)) return true;
    try {
      signal(this, call, recordIn(message.content), message);
    } catch (error) {
      console.log('A signal of the call was not followed:', message.contentType, error);
    }
    return true;
  },

  /** The call on the screen comes first. */
  _findActiveCallForUri(address: string): Call | null {
    const calls = [this.state.currentCall, ...(this.callKeeper?._calls.values() ?? [])].filter((call) => call !== null);
    const isWith = ({ remoteIdentity, state }: Call): boolean =>
      remoteIdentity.uri === address && state !== 'terminated';
    return calls.filter(isTwoPersonCall).find(isWith) ?? null;
  },
});

function noteCapabilities(_root: Nuvra, call: Call, _body: unknown, { content, sender }: Message): void {
  const capabilities = parseCallCapabilities(content);
  if (!capabilities) return;
  call._nuvraPeerCapabilities = capabilities;
  timestampedLog('[capabilities] peer', sender.uri, 'advertised ->', capabilities.join(',') || '(none)');
  phone.events.emit('nuvraPeerCapabilities', { callId: call.id, capabilities });
}

function followScreenSharing(root: Nuvra, call: Call, body: Record<string, unknown>, { sender }: Message): void {
  const { action, id: requestId } = body;
  const accepted = acceptance.get(action);
  if (action === 'start' || action === 'stop') {
    call._remotePeerSharing = action === 'start';
    timestampedLog('[screen-share] peer', sender.uri, `${action}ed screen sharing`);
    phone.events.emit('nuvraScreenSharingChanged', { callId: call.id, sharing: call._remotePeerSharing });
  } else if (action === 'request') {
    root._noteIncomingScreenShareRequest(sender.uri, call, body);
  } else if (accepted !== undefined) {
    timestampedLog(
      '[screen-request] peer',
      sender.uri,
      accepted ? 'ACCEPTED' : 'REJECTED',
      'our screen request',
      requestId,
    );
    phone.events.emit('nuvraScreenShareRequestResolved', { callId: call.id, requestId, accepted });
  }
}

function callAgainUnlessOver(root: Nuvra, call: Call): void {
  root._session.after(HANGS_UP_WITHIN_MS, () => {
    if (call.state !== 'terminated') callAgain(root, call);
  });
}

/** The peer points at something on this phone's screen, and learns that it was shown. */
function showPointer(root: Nuvra, call: Call, { x, y, t }: Record<string, unknown>): void {
  if (!call._nuvraScreenShare || typeof x !== 'number' || typeof y !== 'number') return;
  const overlay = phone.modules.PointerOverlay;
  const tappedAt = typeof t === 'number' ? t : null;
  if (overlay) overlay.showPointer(x, y);
  else root.setState({ guidePoint: { x, y, id: tappedAt ?? Date.now() } });
  if (tappedAt !== null) call.sendMessage(JSON.stringify({ t }), POINTER_ACK, {}, () => undefined);
}

/** Empty for what is no JSON record. */
function recordIn(content: string): Record<string, unknown> {
  try {
    const body: unknown = JSON.parse(content);
    return typeof body === 'object' && body ? { ...body } : {};
  } catch {
    return {};
  }
}

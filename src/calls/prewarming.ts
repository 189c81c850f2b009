import type { Nuvra } from '../core/Nuvra';
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { stopStream } from './streams';

/** Android: what the answer needs is opened while the phone rings, so that both sides hear each other at once. */
export function prewarmCall(root: Nuvra, call: Call): void {
  if (phone.device.os === 'ios') return;
  void prewarmConnection(root, call);
  void prewarmMicrophone(root, call);
}

async function prewarmConnection(root: Nuvra, call: Call): Promise<void> {
  const tell = (...what: unknown[]): void => timestampedLog('[call] [ice]', `call_id=${call.id}`, ...what);
  root._prewarmedPcCalls.set(call.id, call);
  tell('prewarm_pc_started');
  try {
    await call.prewarm({ iceServers: root.state.iceServers });
    tell('prewarm_pc_ok');
  } catch (error) {
    tell('prewarm_pc_failed', error);
  }
}

async function prewarmMicrophone(root: Nuvra, { id, mediaTypes }: Call): Promise<void> {
  const tell = (...what: unknown[]): void => timestampedLog(`[call] [ui] call_id=${id}`, '00', ...what);
  if (root._prewarmedMicStream && root._prewarmedMicCallUUID === id) return tell('prewarm_mic_kept');
  root._closePrewarmedMicStream('new_ringing_call');
  if (!mediaTypes?.audio || mediaTypes.video) return;
  try {
    // A question about the microphone would come before anybody has answered.
    if ((await phone.permissions.check('microphone')) !== 'granted') return;
    tell('prewarm_mic_started');
    const stream = await phone.webrtc?.getUserMedia({ audio: true, video: false });
    if (!stream) return;
    const isWanted = root.state.incomingCall?.id === id && !root._terminatedCalls.has(id);
    if (!isWanted || root._prewarmedMicCallUUID || root.state.localMedia) {
      stopStream(stream);
      for (const track of stream.getTracks()) track.release?.();
      return tell('prewarm_mic_late_arrival');
    }
    root._prewarmedMicStream = stream;
    root._prewarmedMicCallUUID = id;
    tell('prewarm_mic_ok');
  } catch (error) {
    tell('prewarm_mic_failed', error);
  }
}

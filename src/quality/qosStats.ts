import { QosRun, type QosSnapshot } from './QosRun';

let run: QosRun | null = null;

/** The call that is being measured: one at a time. */
export const qosStats = {
  startQosLogging(pc: RTCPeerConnection | null, callId: string | null): void {
    const id = callId || '?';
    qosStats.stopQosLogging();
    console.log('[qos]', `startQosLogging called pc=${pc ? 'present' : 'null'} callid=${id}`);
    if (typeof pc?.getStats === 'function') run = new QosRun(id, pc);
    else console.log('[qos]', `CONNECT error=no_peerconnection callid=${id}`);
  },

  /** With a call id, only when that is the call. */
  stopQosLogging(callId: string | null = null): void {
    if (callId !== null && run?.callId !== callId) return;
    run?.stop();
    run = null;
  },

  getLastQosSnapshot: (): QosSnapshot | null => run?.snapshot ?? null,
};

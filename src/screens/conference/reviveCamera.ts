import type { RoomVisit } from '../../conference/visit/RoomVisit';
import { timestampedLog } from '../../foundation/log';
import { phone } from '../../platform/phone';
import { facingOf, findVideoSender, reopenCamera } from '../call/camera';

const WAKE_MS = 700;
const COUNT_MS = 1000;

const revived = new WeakSet<RoomVisit>();

/** On some Android phones, a camera that was off for long sends nothing when it is turned on: then it is opened anew, once. */
export async function reviveCamera(visit: RoomVisit): Promise<void> {
  if (phone.device.os !== 'android' || revived.has(visit)) return;
  revived.add(visit);
  try {
    await pause(WAKE_MS);
    const isWanted = (): boolean => visit.wantsCamera && visit.conference.state === 'established';
    const before = await framesSent(visit.conference._pc);
    await pause(COUNT_MS);
    const after = await framesSent(visit.conference._pc);
    if (!isWanted() || (before !== null && after !== null && after > before)) return;
    timestampedLog(`[conference] [camera] capture stalled (framesSent ${before} -> ${after}) — re-acquiring camera`);
    const sender = findVideoSender(visit.conference);
    const [stream] = visit.conference.getLocalStreams();
    if (!sender || !stream) return;
    await reopenCamera({ sender, stream }, facingOf(visit.camera), isWanted);
    visit.followCamera();
    visit.tellChanged();
  } finally {
    revived.delete(visit);
  }
}

const pause = (ms: number): Promise<void> => new Promise((later) => phone.timers.after(ms, later));

/** Null when nobody can tell. */
async function framesSent(connection: RTCPeerConnection | null): Promise<number | null> {
  try {
    let sum: number | null = null;
    (await connection?.getStats())?.forEach(({ framesSent: sent, kind, type }: Record<string, unknown>) => {
      if (type === 'outbound-rtp' && kind === 'video' && typeof sent === 'number') sum = (sum ?? 0) + sent;
    });
    return sum;
  } catch {
    return null;
  }
}

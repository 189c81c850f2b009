import type { RoomVisit } from '../../conference/visit/RoomVisit';
import { timestampedLog } from '../../foundation/log';
import { phone } from '../../platform/phone';
import { facingOf, findVideoSender, reopenCamera } from '../../calls/camera';

const WAKE_MS = 700;
const COUNT_MS = 1000;
const COUNT_AGAIN_MS = 900;

const revived = new WeakSet<RoomVisit>();

/** On some Android phones, a camera that was off for long sends nothing when it is turned on: then it is opened anew, once. */
export async function reviveCamera(visit: RoomVisit): Promise<void> {
  if (phone.device.os !== 'android' || revived.has(visit)) return;
  revived.add(visit);
  try {
    await pause(WAKE_MS);
    const isWanted = (): boolean => visit.wantsCamera && visit.conference.state === 'established';
    const first = await countFrames(visit, COUNT_MS);
    if (!isWanted() || first.isFlowing) return;
    timestampedLog(`[conference] [camera] capture stalled (framesSent ${first.text}) — re-acquiring camera`);
    const sender = findVideoSender(visit.conference);
    const [stream] = visit.conference.getLocalStreams();
    if (!sender || !stream) return;
    const camera = await reopenCamera(
      { gate: visit.conference.gate, sender, stream },
      facingOf(visit.camera),
      isWanted,
    );
    visit.followCamera();
    visit.tellChanged();
    if (!camera) return;
    await pause(COUNT_AGAIN_MS);
    const { isFlowing, text } = await countFrames(visit, COUNT_AGAIN_MS);
    const result = isFlowing ? 'recovered' : 'STILL stalled';
    timestampedLog(`[conference] [camera] after re-acquire framesSent ${text} — ${result}`);
  } finally {
    revived.delete(visit);
  }
}

const pause = (ms: number): Promise<void> => new Promise((later) => phone.timers.after(ms, later));

async function countFrames({ conference }: RoomVisit, ms: number): Promise<{ isFlowing: boolean; text: string }> {
  const before = await framesSent(conference._pc);
  await pause(ms);
  const after = await framesSent(conference._pc);
  return { isFlowing: before !== null && after !== null && after > before, text: `${before} -> ${after}` };
}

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

import type { Call } from '../../../nuvrartc/types';
import { phone } from '../../../platform/phone';
import { cameraIn, facingOf, isOver, reopenCamera } from '../../../calls/camera';
import { tellMediaChanged } from './useCallNews';
import { readFramesSent } from './videoFigures';

const wait = (ms: number): Promise<void> => new Promise((over) => phone.timers.after(ms, over));

const inWork = new WeakSet<Call>();

/** Some phones give no pictures from a camera that has stood aside: it is switched to and fro, and then opened anew. */
export async function reviveCamera(call: Call, sender: RTCRtpSender): Promise<void> {
  if (inWork.has(call)) return;
  inWork.add(call);
  /** The user may have hung up, closed the camera, or shared the screen again. */
  const isWanted = (): boolean => !isOver(call) && !call._nuvraScreenShare && call.gate.lets.video;
  const gives = async (ms: number): Promise<boolean> => {
    const before = await readFramesSent(call._pc);
    await wait(ms);
    const after = await readFramesSent(call._pc);
    return before !== null && after !== null && after > before;
  };
  try {
    if ((await gives(1500)) || !isWanted()) return;
    console.log('[screen-share] camera NOT producing after share — restarting capture');
    const stream = call.getLocalStreams()[0];
    const camera = cameraIn(stream);
    const facing = facingOf(camera);
    if (camera?._switchCamera) {
      camera._switchCamera();
      await wait(400);
      camera._switchCamera();
      await wait(900);
      if ((await gives(900)) || !isWanted()) return;
    }
    if (!stream) return;
    console.log('[screen-share] bounce did not revive the camera — re-acquiring');
    await reopenCamera({ gate: call.gate, sender, stream }, facing, () => !isOver(call) && !call._nuvraScreenShare);
    tellMediaChanged(call, true);
  } finally {
    inWork.delete(call);
  }
}

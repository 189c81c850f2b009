import type { Ground } from '../Ground';

export const refusesDevice: Ground['refuses'] = async (device, mayAsk) => {
  try {
    const { state } = await navigator.permissions.query({ name: device });
    if (state !== 'prompt' || !mayAsk) return state === 'denied';
    const media = await navigator.mediaDevices.getUserMedia(device === 'camera' ? { video: true } : { audio: true });
    for (const track of media.getTracks()) track.stop();
    return false;
  } catch (error) {
    return (error as Error).name === 'NotAllowedError'; // a computer without a camera refuses nothing
  }
};

import type { WebRtc } from '../../src/platform/webrtc';

export const notThereYet: WebRtc = {
  getUserMedia: () => Promise.reject(new Error('No camera and no microphone yet')),
  enumerateDevices: async () => [],
  createStream() {
    throw new Error('No calls yet');
  },
  createPeerConnection() {
    throw new Error('No calls yet');
  },
  audioSession: null,
};

import { expect, test } from 'vitest';
import { negotiatedCodecs } from './negotiatedCodecs';

const answer = (...lines: string[]): string => ['v=0', 's=-', ...lines, ''].join('\r\n');

test('the first codec of each kind that was not refused counts', () => {
  const sdp = answer(
    'm=audio 0 UDP/TLS/RTP/SAVPF 0',
    'a=rtpmap:0 PCMU/8000',
    'm=audio 9 UDP/TLS/RTP/SAVPF 9 111',
    'a=rtpmap:111 opus/48000/2',
    'a=rtpmap:9 G722/8000',
    'm=application 9 UDP/DTLS/SCTP webrtc-datachannel',
    'm=video 9 UDP/TLS/RTP/SAVPF 96',
    'a=rtpmap:96 VP8/90000',
  );
  expect(negotiatedCodecs(sdp)).toEqual({ audio: { name: 'G722', sampleRate: 16_000 }, video: { name: 'VP8' } });
  expect(negotiatedCodecs('nonsense')).toEqual({});
});

import { expect, test } from 'vitest';
import { codecLabel, firstVideoCodec, unsupportedCodec } from './videoCodecs';

const sdp = (...codecs: string[]): string =>
  [
    'v=0',
    'm=audio 9 UDP/TLS/RTP/SAVPF 96',
    'a=rtpmap:96 opus/48000',
    `m=video 9 UDP/TLS/RTP/SAVPF ${codecs.map((_codec, place) => 97 + place).join(' ')}`,
    ...codecs.map((codec, place) => `a=rtpmap:${97 + place} ${codec}/90000`),
    ...codecs.flatMap((codec, place) =>
      codec === 'H264' ? [`a=fmtp:${97 + place} packetization-mode=1;profile-level-id=42e01f`] : [],
    ),
    'm=application 9 UDP/DTLS/SCTP webrtc-datachannel',
    '',
  ].join('\r\n');

const connection = (remote: string, local: string): RTCPeerConnection =>
  ({ remoteDescription: { sdp: remote }, localDescription: { sdp: local } }) as RTCPeerConnection;

test.each([
  [sdp('rtx', 'VP8', 'H264'), 'VP8'],
  [sdp('H264'), 'H264/42e01f'],
  ['v=0\r\nm=audio 9 RTP/AVP 0\r\n', null],
  [undefined, null],
])('the preferred codec is found', (text, codec) => expect(firstVideoCodec(text)).toBe(codec));

test('a codec that the phone refuses is named, one that it takes is not', () => {
  const refused = connection(sdp('H264'), sdp('rtx'));
  expect(unsupportedCodec({ _pc: refused })).toBe('H264 Constrained Baseline 3.1 (42e01f)');
  expect(codecLabel(refused)).toBe('none(remote:H264/42e01f(Constrained-Baseline-3.1))');
  expect(unsupportedCodec({ _pc: connection(sdp('H264'), sdp('H264')) })).toBeNull();
});

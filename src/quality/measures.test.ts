/*
 * Tests the reckoning of this folder with small inputs whose results can be worked out by hand. It
 * covers the watch over a silent microphone, sound levels, codec lists and masked log lines, media
 * sections, H.264 profiles, line figures and the speeds of a room.
 */
import { expect, test } from 'vitest';
import { buildVideoFeatureTokens, h264ProfileName, parseFmtp } from './codecFeatures';
import { CallFigures } from './gaugeFigures';
import { parseMediaLines } from './mediaLines';
import { trafficFigures } from './trafficFigures';
import type { StreamStats } from '../nuvrartc/types';
import { statsRecord } from '../../test/statsRecord';
import { proposedCodecs, withoutSecrets } from './callLog';
import { SilenceWatch, smoothLevel } from './trafficSample';

test('an open microphone that sends nothing is told now and again, and a muted one never', () => {
  const watch = new SilenceWatch();
  const look = (isMuted: boolean, packetRateOutbound: number): number | null =>
    watch.look(isMuted, { packetRateOutbound });
  // The filter drops the looks that give null; what remains shows that the third, fifth and tenth
  // silent look report.
  expect(Array.from({ length: 10 }, () => look(false, 0)).filter(Boolean)).toEqual([3, 5, 10]);
  expect([look(true, 0), look(true, 0), look(true, 0), look(false, 0)]).toEqual([null, null, null, null]);
});

test('levels rise at once and fall slowly', () => {
  // In turn: a rise to 0.5 in one step, a loud value held at 1, a fall from 1 to just 0.85, and a
  // level of 0.02 that stays where it is.
  expect([smoothLevel(0, 0.25), smoothLevel(0, 4), smoothLevel(1, 0), smoothLevel(0.02, 0)]).toEqual([
    0.5, 1, 0.85, 0.02,
  ]);
});

test('the log tells codecs in their order, and no secrets', () => {
  // Payload 8 has no rtpmap line on purpose, to show the "?" name.
  const sdp = 'm=audio 9 RTP 111 0 8\r\na=rtpmap:111 opus/48000/2\r\na=rtpmap:0 PCMU/8000\r\na=fmtp:111 useinbandfec=1';
  expect(proposedCodecs(sdp)).toEqual(['opus/48000/2 pt=111 (useinbandfec=1)', 'PCMU/8000 pt=0', '? pt=8']);
  const lines = ['a=ice-pwd:secret', 'a=crypto:1 AES_CM_128 inline:secret', 'a=mid:0'];
  expect(lines.map(withoutSecrets)).toEqual(['a=ice-pwd:<redacted>', 'a=crypto:1 AES_CM_128 <redacted>', 'a=mid:0']);
});

test('a section without an address has that of the whole description', () => {
  // The first c= line stands above both sections and serves the audio, which has none; the video's
  // own line wins over it. The video's m= line ends after the protocol, so its payloads are empty.
  const sdp =
    'c=IN IP4 10.0.0.1\nm=audio 5000 RTP 0\na=sendonly\nm=video 0 RTP\nc=IN IP4 10.0.0.2\na=rtcp:9 IN IP4 0.0.0.0';
  expect(parseMediaLines(sdp)).toMatchObject([
    { kind: 'audio', addr: '10.0.0.1', direction: 'sendonly', payloads: ['0'] },
    { kind: 'video', addr: '10.0.0.2', rtcp: '9', payloads: [] },
  ]);
});

// The first two ids differ in the middle byte alone, which decides between "CB" and "B". 0x34 is
// 52, hence 5.2; 0x53 is in no table and stays hex; four digits are too few.
test.each([
  ['42e01f', 'CB 3.1'],
  ['42001f', 'B 3.1'],
  ['640c34', 'H 5.2'],
  ['53001f', '0x53 3.1'],
  ['42e0', null],
])('profile %s', (id, name) => {
  expect(h264ProfileName(id)).toBe(name);
});

test('what a codec was agreed to do stands behind its name', () => {
  const line = 'profile-level-id=42e01f;packetization-mode=1';
  const meta = { sdpFmtpLine: line, fmtp: parseFmtp(line) };
  expect(buildVideoFeatureTokens('video/H264', meta, 29.7)).toEqual(['30fps', 'CB 3.1', 'pkt1']);
});

test('a single second weighs a third, so that one bad moment makes no bad line', () => {
  // One sample of 300 gives a level of 100, a third of it.
  expect(trafficFigures([{ latency: 300 }])).toMatchObject({ latencyLevel: 100, codec: 'Audio' });
  // Of 45 samples the series keeps 30.
  expect(trafficFigures(Array.from({ length: 45 }, (_, latency) => ({ latency }))).latency).toHaveLength(30);
});

test('figures of a room add up, and a counter that starts anew gives no speed', () => {
  // The stub ignores on and off, since the test hands its records to take directly.
  const figures = new CallFigures({ on: () => undefined, off: () => undefined } as never, 25_000_000);
  const take = (connectionId: string, timestamp: number, audio: Partial<StreamStats>): void =>
    figures.take(statsRecord({ audio: { timestamp, ...audio } }, connectionId));
  // These first readings only set the base, so both records add a total of 0 to the mean.
  for (const one of ['a', 'b']) take(one, 1000, { bytesReceived: 1000, packetsReceived: 0, packetsLost: 0 });
  for (const one of ['a', 'b']) take(one, 2000, { bytesReceived: 5000, packetsReceived: 90, packetsLost: 10 });
  // After the second reading of a the total is 32,000, and after that of b 64,000. Each lost 10 of
  // 100 packets, so the room's loss is 10% too.
  expect(figures.shown).toMatchObject({ down: (0 + 0 + 32_000 + 64_000) / 4, loss: 10 });
  // 10 bytes are fewer than 5000, so a gives 0 while b still counts with its last 32,000; the mean
  // of five totals is 25,600.
  take('a', 3000, { bytesReceived: 10 });
  expect(figures.shown.down).toBe((0 + 0 + 32_000 + 64_000 + 32_000) / 5);
});

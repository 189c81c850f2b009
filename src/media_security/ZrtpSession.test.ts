/*
 * Runs two sessions against each other in memory and checks that they come to the same keys,
 * refuse bad messages and follow the media. side() builds one phone with a fake connection, whose
 * tracks record the keys they get and whose statistics the test sets. agree() carries the messages
 * from the sent list of one to the session of the other, and a test may change them on the way.
 * The clock is fake, so the media watcher looks again only when a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type FakeCall, fakeCall } from '../../test/fakeCall';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { Contact, LocalProperties } from '../contacts/contact';
import type { Account, ZrtpState } from '../nuvrartc/types';
import { phone, usePhone } from '../platform/phone';
import { noLimits } from './encoderLimits';
import { type SessionFacts, ZrtpSession } from './ZrtpSession';

// Sessions draw their secret key from phone.crypto when they are built, so the phone has to be
// there before the first side().
usePhone(startRun(memoryPhone('sessions')).phone);

const SECRET = 'ab'.repeat(32);
const OTHER = 'cd'.repeat(32);

interface Track {
  kind: 'audio' | 'video';
  /**
   * Key, salt, key id and clear bytes, joined by spaces; null until a key is installed.
   */
  sendsWith: string | null;
  opensWith: string | null;
}

interface Side {
  call: FakeCall;
  session: ZrtpSession;
  tracks: Track[];
  states: ZrtpState[];
  sent: Record<string, unknown>[];
  /**
   * Sets the totals that the statistics report from now on, then lets one tick pass.
   */
  answersWithin(change: Partial<Figures>): Promise<void>;
}

interface Figures {
  packetsReceived: number;
  framesDecrypted: number;
}

interface Given {
  codec?: string;
  kinds?: Track['kind'][];
  mode?: 'zrtp_optional' | 'zrtp_mandatory';
  kept?: NonNullable<LocalProperties['zrtp']>;
  device?: string | null;
  peerKey?: string | null;
  refusesKeys?: boolean;
}

/**
 * Has to equal the tick in MediaActivity.ts, or one advance no longer means one look.
 */
const TICK_MS = 500;

function side(role: SessionFacts['role'], given: Given = {}): Side {
  // A default replaces only undefined: a device of null stays null and makes a phone without a
  // name.
  const { codec = 'VP8', device = role, kept, kinds = ['audio'], mode = 'zrtp_optional', peerKey = null } = given;
  // Shared on purpose: answersWithin() changes this object, and getStats() spreads its current
  // figures into each new report.
  const figures: Figures = { packetsReceived: 0, framesDecrypted: 0 };
  const tracks = kinds.map((kind): Track => ({ kind, sendsWith: null, opensWith: null }));
  const useKey =
    (track: Track, way: 'sendsWith' | 'opensWith') =>
    async (...key: unknown[]): Promise<void> => {
      if (given.refusesKeys) throw new Error('No');
      track[way] = key.join(' ');
    };
  const transceivers = tracks.map((track) => ({
    sender: {
      track: { kind: track.kind, stop: vi.fn() },
      setMediaEncryption: useKey(track, 'sendsWith'),
      replaceTrack: vi.fn(async () => undefined),
    },
    receiver: {
      track: { kind: track.kind, readyState: 'live', stop: vi.fn() },
      setMediaDecryption: useKey(track, 'opensWith'),
    },
  }));
  // The rtpmap of 97 stands first, but the m=video line lists 96 first: the codec under test is
  // found only by following the order of that line.
  const sdp = `v=0\r\nm=audio 9 X 111\r\na=rtpmap:111 opus/48000\r\nm=video 9 X 96 97\r\na=rtpmap:97 other/1\r\na=rtpmap:96 ${codec}/90000\r\n`;
  const connection = Object.assign(new EventTarget(), {
    signalingState: 'stable',
    iceConnectionState: 'connected',
    localDescription: { sdp },
    remoteDescription: { sdp },
    getTransceivers: () => transceivers,
    getSenders: () => transceivers.map(({ sender }) => sender),
    getStats: async () => new Map([['in', { id: 'in', type: 'inbound-rtp', kind: 'audio', ...figures }]]),
  });
  const sent: Record<string, unknown>[] = [];
  const call = fakeCall({
    _pc: connection as unknown as RTCPeerConnection,
    _encryptionMode: mode,
    getReceivers: () => transceivers.map(({ receiver }) => receiver) as unknown as RTCRtpReceiver[],
    sendMessage: (body) => void sent.push(JSON.parse(body) as Record<string, unknown>),
  });
  const states: ZrtpState[] = [];
  call.on('zrtpStateChanged', (state) => states.push(state));
  // Without a private key a side does not sign by itself; signatures come from the change that a
  // test hands to agree().
  const session = new ZrtpSession({
    call,
    role,
    account: {} as Account,
    contact: { localProperties: kept ? { zrtp: kept } : {} } as Contact,
    privateKey: null,
    peerKey: Promise.resolve(peerKey),
    localDeviceId: device,
    videoLimits: () => noLimits,
    gaveUp: vi.fn(),
  });
  return {
    call,
    session,
    tracks,
    states,
    sent,
    async answersWithin(change) {
      Object.assign(figures, change);
      await vi.advanceTimersByTimeAsync(TICK_MS);
    },
  };
}

/** Hands everything over, changed on its way where the test wants it. */
async function agree(
  caller: Side,
  callee: Side,
  change: (message: Record<string, unknown>) => object = (same) => same,
): Promise<void> {
  await caller.session.startProbe();
  // The first turn carries probe and accept, the second recv_ready and sender_ready; the third
  // finds nothing left in an undisturbed agreement.
  for (let turn = 0; turn < 3; turn += 1)
    for (const [from, to] of [
      [caller, callee],
      [callee, caller],
    ] as const)
      for (const message of from.sent.splice(0)) await to.session.handleIncoming(JSON.stringify(change(message)));
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// Each row holds what caller and callee have kept, and the continuity that each comes to. In the
// last one the caller has only a nameless secret, which does not count towards a named phone: it
// sees a secret on the other side alone, and the callee sees one on its own side alone.
test.each<[string, Given, Given, string, string]>([
  ['strangers', {}, {}, 'first-time', 'first-time'],
  [
    'people who both keep the secret of each other',
    { kept: { devices: { callee: { rs1_hex: SECRET, rotatedAt: 1 } } } },
    { kept: { devices: { caller: { rs1_hex: SECRET, rotatedAt: 1 } } } },
    'verified',
    'verified',
  ],
  [
    'phones with different secrets',
    { kept: { devices: { callee: { rs1_hex: SECRET, rotatedAt: 1 } } } },
    { kept: { devices: { caller: { rs1_hex: OTHER, rotatedAt: 1 } } } },
    'mismatch',
    'mismatch',
  ],
  [
    'one who remembers',
    { kept: { devices: { callee: { rs1_hex: SECRET, rotatedAt: 1 } } } },
    {},
    'one-sided-local',
    'one-sided-peer',
  ],
  [
    'phones without names',
    { device: null, kept: { rs1_hex: SECRET } },
    { device: null, kept: { rs1_hex: SECRET } },
    'verified',
    'verified',
  ],
  [
    'a phone that had no name when the secret was kept',
    { kept: { rs1_hex: SECRET } },
    { kept: { devices: { caller: { rs1_hex: SECRET, rotatedAt: 1 } } } },
    'one-sided-peer',
    'one-sided-local',
  ],
])('%s come to the same keys', async (_who, one, other, callers, callees) => {
  const [caller, callee] = [side('caller', one), side('callee', other)];
  await agree(caller, callee);
  expect([caller.session.continuityState, callee.session.continuityState]).toEqual([callers, callees]);
  // The signs are equal after a mismatch too: then neither side mixes its kept secret into the
  // keys.
  expect(caller.session.sas).toEqual(callee.session.sas);
  expect(caller.tracks[0]).toEqual({
    kind: 'audio',
    sendsWith: callee.tracks[0]!.opensWith,
    opensWith: callee.tracks[0]!.sendsWith,
  });
  // 32 hex digits of key, 16 of salt, the key id 1, and 0 clear bytes for audio.
  expect(caller.tracks[0]!.sendsWith).toMatch(/^[\da-f]{32} [\da-f]{16} 1 0$/);
  expect([caller.session.state, callee.session.state]).toEqual(['key-agreed', 'key-agreed']);
});

test.each<[string, (message: Record<string, unknown>) => object]>([
  ['a key that is too short', (message) => ({ ...message, ephem_pub_hex: 'ab'.repeat(31) })],
  ['a key that leads to no secret', (message) => ({ ...message, ephem_pub_hex: '00'.repeat(32) })],
  ['a way to seal that nobody knows', (message) => ({ ...message, suites: ['ROT13'] })],
  ['a signature that does not fit', (message) => ({ ...message, sig: 'forged' })],
])('%s ends the agreement before anybody seals', async (_what, change) => {
  // Only the probe is changed, so the callee is the one who fails. It needs a peerKey, or the
  // forged signature would not be looked at.
  const [caller, callee] = [side('caller'), side('callee', { peerKey: 'of alice' })];
  await agree(caller, callee, (message) => (message['type'] === 'probe' ? change(message) : message));
  expect(callee.session.state).toBe('failed');
  expect(callee.tracks[0]).toMatchObject({ sendsWith: null, opensWith: null });
  // No accept came back, so the caller never derived any keys.
  expect(caller.tracks[0]!.sendsWith).toBeNull();
});

test('a caller who can open nothing never asks the other side to seal', async () => {
  // The caller fails in openTracks(), before it would tell recv_ready; without that message the
  // callee does not seal.
  const [caller, callee] = [side('caller', { refusesKeys: true }), side('callee')];
  await agree(caller, callee);
  expect(caller.states).toEqual(['probing', 'failed']);
  expect(callee.tracks[0]!.sendsWith).toBeNull();
});

test('who has signed is known only when the signature fits', async () => {
  vi.spyOn(phone.pgp, 'verify').mockResolvedValue(true);
  const signed = (message: Record<string, unknown>): object => ({ ...message, sig: 'genuine' });
  const provenIn = async (change?: typeof signed): Promise<string | null> => {
    const callee = side('callee', { peerKey: 'of alice' });
    await agree(side('caller'), callee, change);
    expect(callee.session.state).toBe('key-agreed');
    return callee.session.provenKey;
  };
  expect(await provenIn(signed)).toBe('of alice');
  expect(await provenIn()).toBeNull();
  // Version 2 counts as unsigned although verify would say yes; the agreement itself still
  // succeeds.
  expect(await provenIn((message) => ({ ...signed(message), v: 2 }))).toBeNull();
});

test('foreign and repeated messages change nothing', async () => {
  const [caller, callee] = [side('caller'), side('callee')];
  // The first message has a foreign call_id, the second comes before there are any keys.
  await callee.session.handleIncoming('{"v":3,"type":"probe","call_id":"another"}');
  await callee.session.handleIncoming('{"v":3,"type":"recv_ready","call_id":"one"}');
  expect(callee.states).toEqual([]);
  await agree(caller, callee, (message) => message);
  const { sas } = callee.session;
  const probe = { v: 3, type: 'probe', call_id: 'one', ephem_pub_hex: 'ab'.repeat(32), device_id: 'thief' };
  // The callee is no longer idle, so a second probe changes neither the signs nor the device.
  await callee.session.handleIncoming(JSON.stringify(probe));
  expect(callee.session).toMatchObject({ sas, peerDeviceId: 'caller', state: 'key-agreed' });
});

test('only opened frames light the lock, and then the secret for the next call is kept', async () => {
  const kept = (device: string): Given => ({ kept: { devices: { [device]: { rs1_hex: SECRET, rotatedAt: 1 } } } });
  const [caller, callee] = [side('caller', kept('callee')), side('callee', kept('caller'))];
  const secrets: string[] = [];
  for (const { call } of [caller, callee]) call.on('zrtpRs1Update', ({ rs1_hex }) => secrets.push(rs1_hex));
  await agree(caller, callee);
  await caller.answersWithin({ packetsReceived: 50 });
  expect(caller.session.state).toBe('key-agreed');
  await caller.answersWithin({ packetsReceived: 80, framesDecrypted: 20 });
  await callee.answersWithin({ packetsReceived: 80, framesDecrypted: 20 });
  expect(caller.session.state).toBe('key-active');
  expect(secrets).toHaveLength(2);
  expect(secrets[0]).toBe(secrets[1]);

  // The tick that advanced the callee was already the caller's first look without a new frame. Two
  // more come within these 1499 ms, and the fourth, with the next advance, puts the lock out.
  await vi.advanceTimersByTimeAsync(3 * TICK_MS - 1);
  expect(caller.session.state).toBe('key-active');
  await vi.advanceTimersByTimeAsync(TICK_MS);
  expect(caller.session.state).toBe('key-agreed');
  await caller.answersWithin({ framesDecrypted: 40 });
  expect(caller.session.state).toBe('key-active');
  // The lock lit again, but the secret is handed over once a session.
  expect(secrets).toHaveLength(2);
});

test('media that never come are told from the tenth look on, until they come', async () => {
  const [caller, callee] = [side('caller'), side('callee')];
  const told: boolean[] = [];
  caller.call.on('zrtpMediaStuckChanged', ({ stuck }) => told.push(stuck));
  await agree(caller, callee);
  // One look at the start and eight within 4001 ms make nine; the tenth comes at 4500 ms.
  await vi.advanceTimersByTimeAsync(8 * TICK_MS + 1);
  expect(told).toEqual([]);
  await vi.advanceTimersByTimeAsync(3 * TICK_MS);
  // Looks eleven and twelve have passed as well, but they emit only a newer diagnosis.
  expect(told).toEqual([true]);
  expect(caller.session.mediaStuckSnapshot).toMatchObject({ role: 'caller', inboundCount: 1, sendersInstalled: true });
  await caller.answersWithin({ packetsReceived: 5 });
  expect(told).toEqual([true, false]);
});

test.each([
  ['VP8', 'zrtp_optional', ['audio', 'video'], 3],
  ['av1', 'zrtp_optional', ['audio', 'video'], 1],
  ['H264', 'zrtp_optional', ['audio'], null],
  ['H264', 'zrtp_mandatory', ['audio'], 0], // for a camera that opens later: nobody sees its picture
] as const)('of a call with %s in mode %s, %j are sealed', async (codec, mode, sealed, clearBytes) => {
  const given: Given = { codec, mode, kinds: ['audio', 'video'] };
  const [caller, callee] = [side('caller', given), side('callee', given)];
  const drops = vi.fn();
  caller.call.on('zrtpStrictH264VideoDrop', drops);
  await agree(caller, callee);
  expect(caller.session.encryptedKinds).toEqual(sealed);
  // The clear bytes are the last of the four joined values; a track without a key gives undefined,
  // which counts as null.
  const clear = caller.tracks[1]!.sendsWith?.split(' ').at(-1);
  expect(clear === undefined ? null : Number(clear)).toBe(clearBytes);
  const isDropped = codec === 'H264' && mode === 'zrtp_mandatory';
  expect(drops).toHaveBeenCalledTimes(isDropped ? 1 : 0);
  expect(caller.call._zrtpStrictNoVideo ?? false).toBe(isDropped);
});

import { expect, test } from 'vitest';
import type { Phone } from '../../src/platform/phone';
import { RawClient } from '../../server/testing/RawClient';
import { PASSWORD } from '../kit/people';
import { openPhone, type PhoneInBrowser } from './openPhone';
import { openTown } from './openTown';

type Local = { connection: RTCPeerConnection; stream: MediaStream; events: string[] };
type Here = typeof globalThis & { call: Local };

interface Received {
  packets: number;
  energy: number;
  frames: number;
}

/** Adds media to the phone's call, which begins with the first, and answers an offer or a reply to one. */
async function describe(phone: Phone, given: { media?: MediaStreamConstraints; offer?: string }): Promise<string> {
  const here = globalThis as Here;
  if (!here.call) {
    const connection = phone.webrtc!.createPeerConnection();
    const events: string[] = [];
    connection.addEventListener('track', ({ track }) => {
      events.push(`${track.kind} ${track.remote} ${track.pcId}`);
      for (const name of ['mute', 'unmute']) track.addEventListener(name, () => events.push(`${track.kind} ${name}`));
    });
    here.call = { connection, events, stream: phone.webrtc!.createStream() };
  }
  const { connection, stream } = here.call;
  if (given.offer) await connection.setRemoteDescription({ type: 'offer', sdp: given.offer });
  if (given.media) {
    for (const track of (await phone.webrtc!.getUserMedia(given.media)).getTracks()) {
      stream.addTrack(track);
      connection.addTrack(track, stream);
    }
  }
  await connection.setLocalDescription();
  while (connection.iceGatheringState !== 'complete')
    await new Promise((done) => connection.addEventListener('icegatheringstatechange', done, { once: true }));
  return connection.localDescription!.sdp;
}

const accept = (_phone: Phone, sdp: string | undefined): Promise<void> =>
  (globalThis as Here).call.connection.setRemoteDescription({ type: 'answer', sdp: sdp! });

async function connect(alice: PhoneInBrowser, bob: PhoneInBrowser, media: MediaStreamConstraints): Promise<void> {
  const offer = await alice.inApp(describe, { media });
  const answer = await bob.inApp(describe, { media, offer });
  await alice.inApp(accept, answer);
}

const received = (phone: PhoneInBrowser): Promise<Received> =>
  phone.inApp(async () => {
    const sum = { packets: 0, energy: 0, frames: 0 };
    (await (globalThis as Here).call.connection.getStats()).forEach((entry) => {
      if (entry.type !== 'inbound-rtp') return;
      sum.packets += entry.packetsReceived;
      sum.energy += entry.totalAudioEnergy ?? 0;
      sum.frames += entry.framesDecoded ?? 0;
    });
    return sum;
  });

/** What arrives within half a second. */
async function arriving(phone: PhoneInBrowser): Promise<Received> {
  const before = await received(phone);
  await phone.page.waitForTimeout(500);
  const after = await received(phone);
  return {
    packets: after.packets - before.packets,
    energy: after.energy - before.energy,
    frames: after.frames - before.frames,
  };
}

/** Sound and pictures go on arriving. */
async function getsAll(phone: PhoneInBrowser): Promise<void> {
  await expect.poll(async () => (await arriving(phone)).energy).toBeGreaterThan(0);
  await expect.poll(async () => (await arriving(phone)).frames).toBeGreaterThan(0);
}

async function loseNetworkForAMoment(phone: PhoneInBrowser, other: PhoneInBrowser): Promise<void> {
  await phone.controls.connect('none');
  for (const one of [phone, other]) await expect.poll(async () => (await arriving(one)).packets).toBe(0);
  await phone.controls.connect('wifi');
}

test('two phones hear and see each other, as long as both have a network', async () => {
  const [alice, bob] = [await openPhone('alice'), await openPhone('bob')];
  for (const { controls } of [alice, bob]) {
    await controls.setPermission('microphone', 'granted');
    await controls.setPermission('camera', 'granted');
  }
  await connect(alice, bob, { audio: true });
  const hearEachOther = async (): Promise<void> => {
    for (const phone of [alice, bob]) await expect.poll(async () => (await arriving(phone)).energy).toBeGreaterThan(0);
  };
  await hearEachOther();
  expect((await alice.controls.view()).inUse).toEqual({ camera: false, microphone: true });
  await loseNetworkForAMoment(bob, alice);
  await hearEachOther();

  await connect(bob, alice, { video: true });
  for (const phone of [alice, bob]) await getsAll(phone);
  expect((await alice.controls.view()).inUse).toEqual({ camera: true, microphone: true });

  // A camera that is off sends nothing; a muted microphone goes on with silence.
  await alice.inApp(() => {
    for (const track of (globalThis as Here).call.stream.getTracks()) track.enabled = false;
  });
  await expect.poll(async () => (await arriving(bob)).frames).toBe(0);
  await expect.poll(() => bob.inApp(() => (globalThis as Here).call.events.at(-1))).toBe('video mute');
  const before = await received(bob);
  await expect.poll(async () => (await received(bob)).packets).toBeGreaterThan(before.packets + 10);
  expect((await received(bob)).energy - before.energy).toBeLessThan(1e-6);
  await alice.inApp(() => {
    for (const track of (globalThis as Here).call.stream.getTracks()) track.enabled = true;
  });
  await getsAll(bob);

  await loseNetworkForAMoment(alice, bob);
  for (const phone of [alice, bob]) await getsAll(phone);

  await alice.inApp(() => {
    for (const track of (globalThis as Here).call.stream.getTracks()) track.stop();
  });
  expect((await alice.controls.view()).inUse).toEqual({ camera: false, microphone: false });
});

test('the echo sends back what it hears, and later what it sees', async () => {
  const { server } = await openTown();
  const phone = await openPhone('alice');
  for (const device of ['microphone', 'camera'] as const) await phone.controls.setPermission(device, 'granted');
  const caller = await RawClient.connect(server, 'alice');
  await caller.register(PASSWORD);
  const call = { account: caller.account, call: 'c1' };
  const sdp = await phone.inApp(describe, { media: { audio: true } });
  await caller.ask('account-call', { ...call, target: 'echo@alpha.test', sdp, headers: [] });
  const answer = async (): Promise<string | undefined> =>
    caller.of('call-state-changed').find(({ state }) => state === 'accepted')?.sdp;
  await expect.poll(answer).toBeTruthy();
  await phone.inApp(accept, await answer());
  await expect.poll(async () => (await arriving(phone)).energy).toBeGreaterThan(0);

  await caller.ask('call-update', { ...call, sdp: await phone.inApp(describe, { media: { video: true } }) });
  const [update] = await caller.hears('call-update-answered');
  await phone.inApp(accept, update!.sdp);
  await getsAll(phone);
});

test('a camera turns round in the same track, and a refused one opens for nobody', async () => {
  const phone = await openPhone('alice');
  await phone.controls.setPermission('camera', 'blocked');
  const refusal = phone.inApp((own) => own.webrtc!.getUserMedia({ video: true }).catch(({ name }: Error) => name));
  expect(await refusal).toBe('NotAllowedError');
  await phone.controls.setPermission('camera', 'granted');
  const [before, after] = await phone.inApp(async (own) => {
    const [camera] = (await own.webrtc!.getUserMedia({ video: { width: { ideal: 640 } } })).getVideoTracks();
    const first = camera!.getSettings().facingMode;
    camera!._switchCamera!();
    while (camera!.getSettings().facingMode === first) await new Promise((look) => setTimeout(look, 20));
    return [first, camera!.getSettings().facingMode];
  });
  expect([before, after]).toEqual(['user', 'environment']);
});

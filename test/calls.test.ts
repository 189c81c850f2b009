// @vitest-environment node
import { cameraIn, findVideoSender } from '../src/calls/camera';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { MemoryPeerConnection } from '../phone/memory/media/MemoryPeerConnection';
import { type LocalServer, startServer } from '../server';
import { createConnection } from '../src/nuvrartc';
import type { Account, Call, CallOptions, Connection } from '../src/nuvrartc/types';
import { phone, usePhone } from '../src/platform/phone';
import { memoryPhone, startRun } from './memoryPhone';

const ALICE = 'alice@alpha.test';
const BOB = 'bob@alpha.test';
const CAROL = 'carol@beta.test';

usePhone(startRun(memoryPhone('calls')).phone);

/** A device of somebody, with the calls that it placed or got, and what it heard of them in order. */
class Client {
  readonly calls: Call[] = [];
  readonly heard: string[] = [];

  constructor(
    readonly connection: Connection,
    readonly account: Account,
  ) {
    account.on('incomingCall', (call, { audio, video }) => {
      this.heard.push(`rings${audio ? ' audio' : ''}${video ? ' video' : ''}`);
      this.follow(call);
    });
    account.on('missedCall', ({ originator }) => this.heard.push(`missed ${originator.uri}`));
  }

  get latest(): Call {
    return this.calls.at(-1)!;
  }

  async dial(target: string, options: CallOptions & { id?: string; video?: boolean } = {}): Promise<Call> {
    const localStream = await media(options.video);
    const call = this.account.call(target, { localStream, lets: all, ...options });
    this.follow(call);
    return call;
  }

  async answer(options: CallOptions = {}): Promise<Call> {
    await expect.poll(() => this.latest?.state, FAST).toBe('incoming');
    const call = this.latest;
    call.answer({ localStream: await media(), lets: all, ...options });
    return call;
  }

  async hears(...events: string[]): Promise<void> {
    await expect.poll(() => this.heard, FAST).toEqual(events);
  }

  private follow(call: Call): void {
    this.calls.push(call);
    call.on('stateChanged', (_old, state, { id, code, reason }) => {
      expect(id).toBe(call.id);
      this.heard.push([state, code, reason].filter(Boolean).join(' '));
    });
    call.on('incomingMessage', ({ content, sender }) => {
      expect(sender.uri).toBe(call.remoteIdentity.uri);
      this.heard.push(`says ${content}`);
    });
    call.on('updateRequest', ({ remoteMediaDirections }) => {
      this.heard.push(`asked for ${remoteMediaDirections.video.join()}`);
    });
    call.on('mediaUpdated', ({ hasLocalVideo, hasRemoteVideo }) =>
      this.heard.push(`${hasLocalVideo ? 'shows' : 'hides'} and ${hasRemoteVideo ? 'sees' : 'sees nothing'}`),
    );
  }
}

const FAST = { interval: 5 };
const all = { audio: true, video: true };
const media = (video = false): Promise<MediaStream> => phone.webrtc!.getUserMedia({ audio: true, video });

let server: LocalServer;
let connections: Connection[];

beforeEach(async () => {
  server = await startServer({ accounts: { [ALICE]: 'secret', [BOB]: 'secret', [CAROL]: 'secret' } });
  connections = [];
});

afterEach(async () => {
  for (const connection of connections) connection.close();
  await server.stop();
});

async function signIn(address: string, deviceId = 'phone'): Promise<Client> {
  const connection = createConnection({ server: server.wsServer });
  connections.push(connection);
  const account = await new Promise<Account>((resolve, reject) => {
    connection.addAccount({ account: address, password: 'secret', deviceId, deviceName: deviceId }, (error, added) =>
      added ? resolve(added) : reject(error!),
    );
  });
  const client = new Client(connection, account);
  account.register();
  await registered(client);
  return client;
}

const registered = ({ account }: Client): Promise<void> =>
  expect.poll(() => account.registrationState, FAST).toBe('registered') as unknown as Promise<void>;

/** Every client registers itself again, as the app does. */
async function cutSockets(...clients: Client[]): Promise<void> {
  await server.controls.cutSockets();
  for (const { connection, account } of clients) {
    await expect.poll(() => connection.state, FAST).not.toBe('ready');
    account.register();
  }
  for (const client of clients) await registered(client);
}

async function packets(call: Call): Promise<number> {
  let total = 0;
  (await call._pc!.getStats()).forEach((entry) => (total += entry.packetsReceived ?? 0));
  return total;
}

async function hearsSound(call: Call): Promise<void> {
  const before = await packets(call);
  await expect.poll(() => packets(call), FAST).toBeGreaterThan(before);
}

test('two people call each other, talk, and one of them hangs up', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB)];
  const own = await alice.dial(BOB, { id: 'given', headers: [{ name: 'X-Client', value: 'Nuvra' }] });
  expect(own).toMatchObject({ id: 'given', state: null, direction: 'outgoing' });
  const theirs = await bob.answer({ headers: [{ name: 'X-Client', value: 'Other' }] });
  await alice.hears('progress', 'proceeding 180', 'ringing', 'accepted', 'established');
  await bob.hears('rings audio', 'accepted', 'established');
  expect(theirs.headers).toEqual([{ name: 'X-Client', value: 'Nuvra' }]);
  expect(theirs._callId).toBe(own._callId);
  expect(theirs.id).not.toBe(own.id);
  expect(() => theirs.answer({})).toThrow('Invalid state for answering session');
  await hearsSound(own);
  await hearsSound(theirs);

  own.sendMessage('{"t":1}', 'application/nuvra-pointer');
  await expect.poll(() => bob.heard.at(-1), FAST).toBe('says {"t":1}');
  theirs.terminate();
  expect(bob.heard.at(-1)).not.toMatch('terminated'); // whoever hangs up is still busy with it
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('terminated 200 OK');
  await expect.poll(() => bob.heard.at(-1), FAST).toBe('terminated 200 OK');
  expect(own.getLocalStreams()[0]!.active).toBe(false);
});

test('a call rings on all devices, and goes on where it is answered first', async () => {
  const [alice, phoneOfBob, tablet] = [await signIn(ALICE), await signIn(BOB), await signIn(BOB, 'tablet')];
  await alice.dial(BOB);
  await phoneOfBob.hears('rings audio');
  await tablet.answer();
  await phoneOfBob.hears('rings audio', 'terminated 200 Answered elsewhere');
  await tablet.hears('rings audio', 'accepted', 'established');
});

test('a refusal ends the call only when nobody else could answer', async () => {
  const [alice, phoneOfBob, tablet] = [await signIn(ALICE), await signIn(BOB), await signIn(BOB, 'tablet')];
  await alice.dial(BOB);
  await phoneOfBob.hears('rings audio');
  phoneOfBob.latest.terminate();
  await phoneOfBob.hears('rings audio', 'terminated 487 Request Terminated');
  expect(tablet.heard).toEqual(['rings audio']);
  tablet.latest.terminate();
  await alice.hears('progress', 'proceeding 180', 'ringing', 'terminated 486 Busy Here');
});

test('who gives up before the answer leaves a missed call', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB)];
  const call = await alice.dial(BOB);
  await bob.hears('rings audio');
  call.terminate();
  await bob.hears('rings audio', 'terminated');
  await alice.hears('progress', 'proceeding 180', 'ringing', 'terminated 487 Request Terminated');
});

test('a phone that was away hears of the call that it missed', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB)];
  bob.connection.close();
  await expect
    .poll(async () => {
      const call = await alice.dial(BOB);
      await expect.poll(() => call.state, FAST).toMatch(/terminated|ringing/);
      call.terminate();
      return alice.heard.at(-1);
    }, FAST)
    .toBe('terminated 480 Temporarily Unavailable');
  const again = await signIn(BOB);
  await expect.poll(() => again.heard[0], FAST).toBe(`missed ${ALICE}`);
});

test.each([
  ['nobody@alpha.test', '404 Not Found'],
  ['bob@elsewhere.test', 'DNS lookup error'],
  ['busy@alpha.test', '486 Busy Here'],
  ['0031205550101', '402 Payment required'],
])('a call to %s ends with "%s"', async (target, reason) => {
  const alice = await signIn(ALICE);
  await server.controls.setCallee('busy@alpha.test', 'busy');
  await server.controls.setCallee('0031205550101@alpha.test', { code: 402, reason: 'Payment required' });
  await alice.dial(target);
  await alice.hears('progress', `terminated ${reason}`);
});

test('a call goes on without the server, and ends on both sides once it is back', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB)];
  const own = await alice.dial(BOB);
  await bob.answer();
  await alice.hears('progress', 'proceeding 180', 'ringing', 'accepted', 'established');
  await server.controls.goDown();
  await expect.poll(() => bob.connection.state, FAST).toBe('disconnected');
  await hearsSound(own);
  bob.latest.terminate();
  await expect.poll(() => bob.heard.at(-1), FAST).toBe('terminated 200 OK');
  expect(own.state).toBe('established');
  await server.controls.comeBack();
  for (const { account, connection } of [alice, bob]) {
    connection.reconnect();
    account.register();
  }
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('terminated 200 OK');
});

test('a call that still rings is offered again after a lost socket, unless it was refused meanwhile', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB)];
  await alice.dial(BOB);
  await bob.hears('rings audio');
  const first = bob.latest;
  await cutSockets(alice, bob);
  await bob.hears('rings audio', 'rings audio');
  expect(bob.latest).not.toBe(first);
  expect(bob.latest.id).toBe(first.id);
  expect(() => first.answer({})).toThrow('Invalid state');

  await server.controls.goDown();
  await expect.poll(() => bob.connection.state, FAST).toBe('disconnected');
  bob.latest.terminate();
  await server.controls.comeBack();
  for (const { account, connection } of [alice, bob]) {
    connection.reconnect();
    account.register();
  }
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('terminated 486 Busy Here');
  expect(bob.heard.filter((event) => event.startsWith('rings'))).toHaveLength(2);
});

test('an answer that was given while the server was away arrives', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB)];
  await alice.dial(BOB);
  await bob.hears('rings audio');
  await server.controls.cutSockets(BOB);
  await bob.answer();
  await expect.poll(() => bob.connection.state, FAST).not.toBe('ready');
  bob.account.register();
  await bob.hears('rings audio', 'accepted', 'established');
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('established');
});

test('the server ends what an app that was killed had answered', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB, 'killed')];
  await alice.dial(BOB);
  await bob.answer();
  await alice.hears('progress', 'proceeding 180', 'ringing', 'accepted', 'established');
  const { RawClient } = await import('../server/testing/RawClient');
  const restarted = await RawClient.signIn(server, BOB, 'killed');
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('terminated 200 OK');
  restarted.socket.close();
});

test('one side adds video, and the other answers with or without its own', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB)];
  const own = await alice.dial(BOB);
  const theirs = await bob.answer();
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('established');
  own.addVideo({ localStream: await phone.webrtc!.getUserMedia({ video: true }) });
  await expect.poll(() => bob.heard.at(-1), FAST).toBe('asked for sendrecv');
  expect(theirs.remoteMediaDirections).toEqual({ video: ['sendrecv'] });
  theirs.answerUpdate({});
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('shows and sees');
  await expect.poll(() => bob.heard.at(-1), FAST).toBe('hides and sees');
  // There is room for a picture of theirs, though none comes yet.
  expect(own.remoteMediaDirections).toEqual({ video: ['sendrecv'] });
  const [theirPicture] = own.getRemoteStreams()[0]!.getVideoTracks();
  expect(theirPicture?.muted).toBe(true);
  const sender = findVideoSender(theirs)!;
  await sender.replaceTrack(cameraIn(await phone.webrtc!.getUserMedia({ video: true })));
  await expect.poll(() => theirPicture?.muted).toBe(false);
  expect(theirs.getRemoteStreams()[0]!.getVideoTracks()).toHaveLength(1);
  expect(own.getLocalStreams()[0]!.getVideoTracks()).toHaveLength(1);
});

test('a picture that comes later takes the place that is kept for it, or that an ended one has left', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB)];
  const own = await alice.dial(BOB);
  const theirs = await bob.answer();
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('established');
  const camera = (): Promise<MediaStream> => phone.webrtc!.getUserMedia({ video: true });
  const first = await camera();
  own.addVideo({ localStream: first });
  await expect.poll(() => bob.heard.at(-1), FAST).toBe('asked for sendrecv');
  theirs.answerUpdate({});
  await expect.poll(() => bob.heard.at(-1), FAST).toBe('hides and sees');

  theirs.addVideo({ localStream: await camera() });
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('asked for sendrecv');
  own.answerUpdate({});
  await expect.poll(() => bob.heard.at(-1), FAST).toBe('shows and sees');
  cameraIn(first)!.stop();
  own.addVideo({ localStream: await camera() });
  await expect.poll(() => bob.heard.at(-1), FAST).toBe('asked for sendrecv');
  theirs.answerUpdate({});
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('shows and sees');
  const picturesOf = (call: Call): boolean[] =>
    call
      .getRemoteStreams()[0]!
      .getVideoTracks()
      .map(({ muted }) => !muted);
  await expect.poll(() => [own, theirs].map(picturesOf), FAST).toEqual([[true], [true]]);
});

test('both add video at the same moment, and each sees the other', async () => {
  const [alice, bob] = [await signIn(ALICE), await signIn(BOB)];
  const own = await alice.dial(BOB);
  const theirs = await bob.answer();
  await expect.poll(() => [alice.heard.at(-1), bob.heard.at(-1)], FAST).toEqual(['established', 'established']);
  const cameras = [
    await phone.webrtc!.getUserMedia({ video: true }),
    await phone.webrtc!.getUserMedia({ video: true }),
  ];
  own.addVideo({ localStream: cameras[0]! });
  theirs.addVideo({ localStream: cameras[1]! });
  await expect.poll(() => alice.heard.at(-1), FAST).toBe('shows and sees');
  await expect.poll(() => bob.heard.at(-1), FAST).toBe('shows and sees');
  for (const call of [own, theirs]) {
    expect(call.getRemoteStreams()[0]!.getVideoTracks()).toHaveLength(1);
    await expect
      .poll(async () => {
        let frames = 0;
        (await call._pc!.getStats()).forEach((entry) => (frames += entry.framesDecoded ?? 0));
        return frames;
      }, FAST)
      .toBeGreaterThan(0);
  }
});

test('the echo answers everybody, and the server notes the keys that were pressed', async () => {
  const alice = await signIn(ALICE);
  const call = await alice.dial('echo@alpha.test');
  await alice.hears('progress', 'proceeding 180', 'ringing', 'accepted', 'established');
  call.sendDtmf('12');
  expect(call.sendDtmfInfo('#', 200)).toBe(true);
  await expect.poll(() => server.controls.digitsOf('echo@alpha.test'), FAST).toBe('12#');
  (call._pc as unknown as MemoryPeerConnection).stopMedia();
  const silent = await packets(call);
  expect(await packets(call)).toBe(silent);
});

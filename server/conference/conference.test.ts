// @vitest-environment node
import { afterEach, expect, test } from 'vitest';
import { PushLine } from '../testing/PushLine';
import { Sitter } from '../testing/Sitter';
import { ALICE, BOB, town } from '../testing/town';

const TEA = 'tea@conference.alpha.test';
const place = town();
const sitters: Sitter[] = [];
afterEach(async () => {
  for (const sitter of sitters.splice(0)) await sitter.go();
});

async function sit(name: string, isSeen?: boolean): Promise<Sitter> {
  const sitter = await Sitter.join(await place.signIn(name), TEA, isSeen);
  sitters.push(sitter);
  return sitter;
}

/** By which bob knows alice. */
const idOfFirst = async (bob: Sitter): Promise<string> => (await bob.hears('initial-publishers'))[0]!.publishers[0]!.id;

test('who comes second finds the first, and both hear and see each other until one goes', async () => {
  const [alice, bob] = [await sit('alice'), await sit('bob')];
  const told = bob.client.events.map(({ event, data }) => ('state' in data ? data.state : event));
  expect(told.slice(0, 3)).toEqual(['progress', 'initial-publishers', 'accepted']);
  const [before] = await bob.hears('initial-publishers');
  const [joined] = await alice.hears('publishers-joined');
  expect([before!.publishers[0]!.uri, joined!.publishers[0]!.uri]).toEqual([ALICE, BOB]);

  const fromAlice = await bob.watch(before!.publishers[0]!.id);
  const fromBob = await alice.watch(joined!.publishers[0]!.id);
  await expect.poll(() => Math.min(fromAlice.audio, fromAlice.video, fromBob.audio, fromBob.video)).toBeGreaterThan(5);

  await bob.client.ask('videoroom-leave', bob.stay);
  expect((await alice.hears('publishers-left'))[0]!.publishers).toEqual([joined!.publishers[0]!.id]);
  await expect.poll(() => bob.state()).toBe('terminated');
});

test('a picture that was paused comes back, and nobody is asked for what was left out', async () => {
  const [, bob] = [await sit('alice'), await sit('bob')];
  const feed = 'a feed';
  const received = await bob.watch(await idOfFirst(bob), feed);
  await expect.poll(() => received.video).toBeGreaterThan(5);
  await bob.client.ask('videoroom-session-update', { ...bob.stay, session: feed, options: { video: false } });
  const isSoundAlone = async (): Promise<boolean> => {
    const { audio, video } = received;
    await expect.poll(() => received.audio).toBeGreaterThan(audio + 20);
    return received.video === video;
  };
  await expect.poll(isSoundAlone).toBe(true); // some pictures were under way
  const picture = received.video;
  await bob.client.ask('videoroom-session-update', { ...bob.stay, session: feed, options: { video: true } });
  await expect.poll(() => received.video).toBeGreaterThan(picture + 10);
  expect(received.gaps).toBe(0);
});

test('a conference id opens nothing for anybody else, and the others never learn it', async () => {
  const [alice, bob] = [await sit('alice'), await sit('bob')];
  const mallory = await place.signIn('mallory');
  const stolen = { account: mallory.account, session: alice.session };
  await expect(mallory.ask('videoroom-leave', stolen)).rejects.toThrow('404');
  const said = { ...stolen, message_id: 'm', content: 'I am Alice', content_type: 'text/plain' };
  await expect(mallory.ask('videoroom-message', said)).rejects.toThrow('404');
  const offer = { ...stolen, uri: TEA, sdp: '', audio: true, video: true };
  await expect(mallory.ask('videoroom-join', offer)).rejects.toThrow('409');

  const url = (session: string): string => `${place.server.url}/filesharing/${TEA}/${session}/plan.txt`;
  expect((await fetch(url('guessed'), { method: 'POST', body: 'x' })).status).toBe(403);
  expect((await fetch(url(alice.session), { method: 'POST', body: 'the plan' })).status).toBe(200);
  const [shared] = await bob.hears('file-sharing');
  expect(shared!.files).toMatchObject([{ filename: 'plan.txt', filesize: 8, uploader: { uri: ALICE } }]);
  expect(shared!.files[0]!.session).toBe(await idOfFirst(bob));
  expect(await (await fetch(url(bob.session))).text()).toBe('the plan');

  await alice.client.ask('videoroom-toggle-hand', alice.stay);
  expect((await alice.hears('raised-hands'))[0]!.raised_hands).toEqual([alice.session]);
  expect(JSON.stringify(bob.client.events)).not.toContain(alice.session);
});

test('whoever loses the connection hears afterwards what was said, and who gives up is gone', async () => {
  const [alice, bob] = [await sit('alice'), await sit('bob')];
  const say = (message_id: string): Promise<unknown> =>
    bob.client.ask('videoroom-message', { ...bob.stay, message_id, content: message_id, content_type: 'text/plain' });
  alice.client.socket.terminate();
  for (const id of ['one', 'two', 'two', 'three']) await say(id); // a client without an answer says it again
  await alice.reconnect(place.server);
  // The greeting comes once more unless the lost socket had still confirmed it.
  const said = (): string[] =>
    alice.client.of('message').flatMap(({ content }) => (content === 'Welcome!' ? [] : [content]));
  await expect.poll(said).toEqual(['one', 'two', 'three']);

  await alice.reconnect(place.server, []);
  await bob.hears('publishers-left');
});

test('whoever is removed while the line is down hears of it once back', async () => {
  const [alice, bob] = [await sit('alice'), await sit('bob')];
  bob.client.socket.terminate();
  await alice.client.ask('videoroom-remove', { ...alice.stay, participants: [BOB] });
  await alice.hears('publishers-left');
  await bob.reconnect(place.server);
  await expect
    .poll(() => bob.client.of('session-state').at(-1))
    .toMatchObject({ state: 'terminated', reason: 'kicked' });
});

test('whoever was killed with the app can be called back into the room', async () => {
  const [alice, bob] = [await sit('alice'), await sit('bob')];
  const invite = async (): Promise<number | undefined> => {
    await alice.client.ask('videoroom-invite', { ...alice.stay, participants: [BOB] });
    await alice.client.ask('connection-ping', {});
    return alice.client.of('invite-status').at(-1)?.code;
  };
  expect(await invite()).toBe(200);
  bob.client.socket.terminate();
  await expect.poll(invite).toBe(480); // no other phone of his
});

test('invitations ring, and the inviter hears how they go', async () => {
  const alice = await sit('alice');
  const invite = (...participants: string[]): Promise<unknown> =>
    alice.client.ask('videoroom-invite', { ...alice.stay, participants });
  const heard = (): (string | number)[][] =>
    alice.client.of('invite-status').map(({ participant, state, code }) => [participant.split('@')[0]!, state, code]);
  const bob = await place.signIn('bob');

  await invite('nobody@alpha.test', 'dora@beta.test', 'sip:Bob@alpha.test;transport=ws', ALICE);
  const [ringing] = await bob.hears('conference-invite');
  expect(ringing).toMatchObject({ originator: { uri: ALICE }, room: TEA });
  sitters.push(await Sitter.join(bob, TEA));
  await expect.poll(heard).toEqual([
    ['nobody', 'failed', 404],
    ['dora', 'failed', 480],
    ['bob', 'progress', 180],
    ['alice', 'success', 200],
    ['bob', 'success', 200],
  ]);
});

/** Bob's, with its app closed. */
async function openTablet(): Promise<PushLine> {
  const tablet = await place.signIn('bob', 'tablet');
  const token = { token: 'tablet', platform: 'android', device_id: 'tablet', silent: false, app_id: 'app' };
  await tablet.ask('account-set-device-token', { account: BOB, ...token });
  tablet.socket.close();
  await tablet.closed();
  return PushLine.open(place.server, 'tablet');
}

test('who is called into a room where nobody shows a picture is called by sound', async () => {
  const line = await openTablet();
  const alice = await sit('alice', false);
  await alice.client.ask('videoroom-invite', { ...alice.stay, participants: [BOB] });
  expect((await line.gets(1))[0]).toMatchObject({ 'media-type': 'audio', to_uri: TEA });
});

test('a room that nobody got into is none', async () => {
  await place.server.controls.seatInRoom(TEA, { uri: 'carol@phone.test', displayName: 'Carol' });
  const alice = await place.signIn('alice');
  const offer = { account: ALICE, session: 's1', uri: TEA, sdp: 'm=text', audio: true, video: true };
  await alice.ask('videoroom-join', offer);
  await expect.poll(() => alice.of('session-state').at(-1)).toMatchObject({ reason: '488 Not Acceptable Here' });
  expect(await place.server.controls.roomReport(TEA)).toEqual([]);
});

test('closed phones ring for a room too, until the invitee comes or is no longer wanted', async () => {
  const line = await openTablet();
  const alice = await sit('alice');
  const ask = (name: 'videoroom-invite' | 'videoroom-remove'): Promise<unknown> =>
    alice.client.ask(name, { ...alice.stay, participants: [BOB] });
  await ask('videoroom-invite');
  const [ring] = await line.gets(1);
  expect(ring).toMatchObject({
    event: 'incoming_conference_request',
    'media-type': 'video',
    from_uri: ALICE,
    to_uri: TEA,
  });
  expect((await alice.hears('invite-status'))[0]).toMatchObject({ code: 180 });
  await ask('videoroom-remove');
  const cancel = { event: 'cancel', 'session-id': ring!['session-id'] };
  expect((await line.gets(2))[1]).toMatchObject(cancel);

  await ask('videoroom-invite');
  await line.gets(3);
  sitters.push(await Sitter.join(await place.signIn('bob'), TEA));
  expect((await line.gets(4))[3]).toMatchObject({ event: 'cancel', 'session-id': line.pushes[2]!.data['session-id'] });
});

test('people at telephones sit with the others, and one of them speaks by radio', async () => {
  const alice = await sit('alice');
  const guard = { uri: 'guard@radio.test', displayName: 'Guard', radio: true, level: 40 };
  await place.server.controls.seatInRoom(TEA, guard);
  const [seated, bridge] = (await alice.hears('publishers-joined', 2)).map(({ publishers }) => publishers[0]!);
  expect([seated!.type, bridge!.type]).toEqual(['sip', 'bridge']);
  const sound = await alice.watch(bridge!.id);
  await expect.poll(() => sound.audio).toBeGreaterThan(20);

  const key = (action: string): Promise<unknown> =>
    alice.client.ask('videoroom-message', {
      ...alice.stay,
      message_id: action,
      content: JSON.stringify({ action, id: 'a', endpoint: seated!.id }),
      content_type: 'application/vnd.drv.radio-ptt+json',
    });
  await key('press');
  await alice.hears('publisher-updated', 2);
  await key('release');
  const updates = await alice.hears('publisher-updated', 3);
  expect(updates.map(({ radio_ptt }) => radio_ptt?.state)).toEqual(['keying', 'transmitting', 'idle']);

  await alice.client.ask('videoroom-remove', { ...alice.stay, participants: [guard.uri] });
  const left = await alice.hears('publishers-left', 2); // nobody hums on alone
  expect(left.flatMap(({ publishers }) => publishers)).toEqual([seated!.id, bridge!.id]);
});

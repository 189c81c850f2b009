// @vitest-environment node
import { beforeEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { phone, usePhone } from '../platform/phone';
import { ConferenceCall, type JoiningAccount } from './ConferenceCall';
import type { ConferenceOptions } from './roomTypes';
import type { Done } from './types';
import type { EventData, RoomEvent, RoomEventName, RoomRequest } from './wire';

usePhone(startRun(memoryPhone('rooms')).phone);

interface Sent {
  request: RoomRequest;
  done: Done;
}
let sent: Sent[];
let changes: unknown[][];
let conference: ConferenceCall;
let localStream: MediaStream;

/** An account that only notes what would go to the server. */
const account = {
  id: 'alice@alpha.test',
  displayName: 'Alice',
  _confCalls: new Map(),
  _sendRequest: (request: RoomRequest, done: Done | null) => sent.push({ request, done: done ?? (() => {}) }),
} as unknown as JoiningAccount;

const requests = (kind: RoomRequest['nuvrartc']): Sent[] => sent.filter(({ request }) => request.nuvrartc === kind);
const hear = <Name extends RoomEventName>(
  event: Name,
  news: Omit<EventData[Name], 'account' | 'session' | 'count'>,
): void =>
  conference._handleEvent({ event, data: { ...news, account: account.id, session: 'c1', count: 1 } } as RoomEvent);
const answerOf = (offer: string): string =>
  offer.replaceAll('a=sendonly', 'a=recvonly').replace(/ice-ufrag:.*/g, 'ice-ufrag:s');

async function join(options: Partial<ConferenceOptions> = {}): Promise<string> {
  localStream = await phone.webrtc!.getUserMedia({ audio: true, video: true });
  conference._initialize('tea@conference.alpha.test', { id: 'c1', localStream, audio: true, video: true, ...options });
  await vi.waitFor(() => expect(requests('videoroom-join')).toHaveLength(1));
  return (requests('videoroom-join')[0]!.request as { sdp: string }).sdp;
}

beforeEach(() => {
  sent = [];
  changes = [];
  conference = new ConferenceCall(account);
  conference.on('stateChanged', (...change) => changes.push(change));
});

test('"established" is told after the answer is in force, and then the first invitations go out', async () => {
  const offer = await join({ initialParticipants: ['bob@alpha.test'] });
  hear('session-state', { state: 'accepted', sdp: answerOf(offer), audio: true, video: true });
  hear('session-state', { state: 'established' });
  expect(conference.state).toBe('established');
  expect(changes).toEqual([[null, 'accepted', { id: 'c1' }]]);
  await vi.waitFor(() => expect(changes.at(-1)).toEqual(['accepted', 'established', { id: 'c1' }]));
  expect(requests('videoroom-invite')).toEqual([]);
  await vi.waitFor(() => expect(requests('videoroom-invite')).toHaveLength(1));
});

test('candidates go out one by one, and an empty list ends them', async () => {
  await join();
  await vi.waitFor(() => {
    const candidates = requests('videoroom-session-trickle').map(({ request }) => request);
    expect(candidates.at(-1)).toMatchObject({ session: 'c1', candidates: [] });
  });
});

test.each([
  ['the server says nothing', () => {}, ''],
  ['the server refuses', () => requests('videoroom-leave')[0]!.done(new Error('500 Server error')), '500 Server error'],
])('who leaves is gone although %s, and camera and microphone are closed', async (_what, answer, reason) => {
  await join();
  account._confCalls.set('c1', conference);
  conference.terminate();
  answer();
  await vi.waitFor(() => expect(changes).toEqual([[null, 'terminated', { reason, id: 'c1' }]]));
  expect(localStream.getTracks().map(({ readyState }) => readyState)).toEqual(['ended', 'ended']);
  expect(account._confCalls.size).toBe(0);
  conference.terminate();
  conference.inviteParticipants(['bob@alpha.test']);
  expect([requests('videoroom-leave').length, requests('videoroom-invite').length]).toEqual([1, 0]);
});

test('the screen takes the place of the camera, and gives it back', async () => {
  await join();
  const [camera] = localStream.getVideoTracks();
  const [screen] = (await phone.webrtc!.getUserMedia({ video: true })).getVideoTracks();
  conference.startScreensharing(screen!);
  await vi.waitFor(() => expect(conference.sharingScreen).toBe(true));
  expect(conference.getLocalStreams()[0]!.getVideoTracks()).toEqual([screen]);
  conference.stopScreensharing();
  await vi.waitFor(() => expect(conference.getLocalStreams()[0]!.getVideoTracks()).toEqual([camera]));
  expect([camera!.readyState, screen!.readyState]).toEqual(['live', 'ended']);
});

test('people come once, are named by what they do, and go', () => {
  conference._initialize('tea@conference.alpha.test', { id: 'c1', localStream, audio: true, video: true });
  const heard: unknown[] = [];
  conference.on('participantJoined', ({ publisherId }) => heard.push(`${publisherId} comes`));
  conference.on('participantLeft', ({ publisherId }) => heard.push(`${publisherId} goes`));
  conference.on('muteAudio', ({ originator }) => heard.push(originator?.uri));
  const bob = { id: 'p1', uri: 'bob@alpha.test', display_name: 'Bob' };
  hear('publishers-joined', { publishers: [bob, bob] });
  hear('publishers-joined', { publishers: [{ ...bob, muted: true, radio_ptt: { state: 'keying' } }] });
  expect(conference.participants).toMatchObject([{ muted: true, type: 'webrtc', radioPtt: { state: 'keying' } }]);
  hear('conference-audio-levels', { levels: [{ participant_id: 'p1', rx_peak: 0, rx: 40 }, { rx: 9 }] });
  expect(conference.participants[0]!.audioLevel).toBe(0);
  hear('raised-hands', { raised_hands: ['c1', 'nobody', 'p1'] });
  expect(conference.raisedHands.map(({ identity }) => identity.uri)).toEqual(['alice@alpha.test', 'bob@alpha.test']);
  hear('mute-audio', { originator: 'p1' });
  hear('mute-audio', { originator: 'nobody' });
  hear('publishers-left', { publishers: ['p1'] });
  expect(heard).toEqual(['p1 comes', 'bob@alpha.test', undefined, 'p1 goes']);
  expect(conference._participants.size).toBe(0);
});

test('a radio is keyed with exactly what it understands', () => {
  conference._initialize('tea@conference.alpha.test', { id: 'c1', localStream, audio: true, video: true });
  expect([conference.radioPtt(''), conference.radioPtt('p1', 'talk' as 'press')]).toEqual([null, null]);
  const id = conference.radioPtt('p1', 'release');
  const request = requests('videoroom-message')[0]!.request as unknown as Record<'content' | 'message_id', string>;
  expect(request.content).toBe(`{"action":"release","id":"${id}","endpoint":"p1"}`);
  expect(request.message_id).not.toBe(id);
});

test('somebody whose feed failed, or was not wanted any more, can be attached again', async () => {
  const published = await join();
  hear('publishers-joined', { publishers: [{ id: 'p1', uri: 'bob@alpha.test', display_name: '' }] });
  const [bob] = conference.participants;
  bob!.attach();
  bob!.attach();
  expect(requests('videoroom-feed-attach')).toHaveLength(1);
  requests('videoroom-feed-attach')[0]!.done(new Error('404 No such publisher'));
  expect(bob!.state).toBeNull();

  bob!.attach();
  bob!.detach();
  hear('feed-attached', { feed: bob!.id, sdp: published });
  requests('videoroom-feed-detach')[0]!.done(null);
  expect([bob!.state, bob!._pc]).toEqual([null, null]);

  for (const _ of ['once', 'twice']) {
    bob!.attach();
    hear('feed-attached', { feed: bob!.id, sdp: published });
    await vi.waitFor(() => expect(requests('videoroom-feed-answer').length).toBeGreaterThan(0));
    hear('feed-established', { feed: bob!.id });
    expect(bob!.streams[0]!.getTracks().map(({ readyState }) => readyState)).toEqual(['live', 'live']);
    bob!.detach(true);
    expect(bob!.state).toBeNull();
  }
});

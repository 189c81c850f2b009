import { expect, test } from 'vitest';
import type { ChatMessage } from '../../foundation/chatMessage';
import { LOCATION } from '../../foundation/contentTypes';
import { type MenuFacts, menuChoices } from './menuChoices';

const text: ChatMessage = {
  _id: 'm',
  key: 'm',
  text: 'Lunch at 12?',
  createdAt: new Date(),
  direction: 'incoming',
  user: {},
  contentType: 'text/plain',
  metadata: {},
};
const mine: Partial<ChatMessage> = { direction: 'outgoing' };
const file = { filename: 'plan.pdf' };
const here = { ...file, local_url: '/documents/plan.pdf' };
const place = { contentType: LOCATION, metadata: { value: { latitude: 52.37, longitude: 4.9 } } };
const decoy = { ...place, metadata: { ...place.metadata, privacyDeferred: true } };

const inRoom = { isConference: true, canAnswer: false };
const bySize = { isSizeView: true, isEditable: false };
const failed = { isEditable: false };
const burst = (selected: number): Partial<MenuFacts> => ({ burst: { count: 4, selected } });

test.each<[string, Partial<ChatMessage>, Partial<MenuFacts>, string]>([
  ['a text', {}, {}, 'Reply, Edit, Copy, Delete, Pin, Forward, Share, Email'],
  ['an own text', mine, {}, 'Reply, Edit, Copy, Delete, Resend, Pin, Forward, Share, Email'],
  ['a pinned text', { pinned: true }, {}, 'Reply, Edit, Copy, Delete, Unpin, Forward, Share, Email'],
  ['HTML', { html: '<b>Lunch</b>' }, {}, 'Reply, Edit, Full screen, Copy, Delete, Pin, Forward, Share, Email'],
  ['what failed', { ...mine, failed: true }, failed, 'Copy, Delete, Resend, Pin, Forward, Share, Email'],
  ['a text in a room', mine, inRoom, 'Copy, Delete, Forward, Share, Email'],
  ['a file in a room', { metadata: file }, inRoom, 'Copy, Delete, Forward, Share'],
  ['a pinned one in a room', { pinned: true }, inRoom, 'Copy, Delete, Unpin, Forward, Share, Email'],

  ['a file that is away', { metadata: file }, {}, 'Reply, Edit, Copy, Delete, Pin, Forward, Share, Download'],
  ['a file', { metadata: here }, {}, 'Reply, Edit, Open, Delete, Pin, Forward, Share, Download again'],
  ['an own file', { ...mine, metadata: here }, {}, 'Reply, Edit, Open, Delete, Resend, Pin, Forward, Share'],
  ['a broken file', { metadata: { ...here, error: 'Bad key' } }, {}, 'Edit, Delete, Download again'],
  ['a file listed by size', { metadata: here }, bySize, 'Open, Delete, Pin'],
  [
    'a picture',
    { image: 'p', metadata: here },
    {},
    'Reply, Edit caption, Full screen, Open, Delete, Pin, Forward, Share, Download again',
  ],
  [
    'four pictures',
    { ...mine, image: 'p', metadata: here },
    burst(0),
    'Reply, Edit caption, Delete all (4 images), Resend, Pin, Forward all (4 images), Share all (4 images)',
  ],
  [
    'two selected pictures',
    { ...mine, image: 'p', metadata: here },
    burst(2),
    'Reply, Edit caption, Delete selected (2), Resend, Pin, Forward selected (2), Share selected (2)',
  ],

  ['a place', place, {}, 'Reply, Copy, Delete, Share location point, Pin'],
  ['a place that only stands for another', decoy, {}, 'Reply, Delete, Pin'],
  [
    'a way',
    place,
    { hasTrack: true },
    'Reply, Copy, Delete, Share location point, Share location track, Open track in Maps, Pin',
  ],
  [
    'an own live location',
    { ...place, ...mine },
    { liveShare: 'active' },
    'Reply, Pause, Copy, Delete, Share location point, Pin',
  ],
  [
    'a paused one',
    { ...place, ...mine },
    { liveShare: 'paused' },
    'Reply, Resume, Copy, Delete, Share location point, Pin',
  ],
  [
    'a request to meet',
    place,
    { isMeetingRequest: true },
    'Reply, Accept meeting, Reject meeting, Copy, Delete, Share location point, Pin',
  ],
  [
    'a link to a place',
    {},
    { canMeetThere: true },
    'Reply, Meet me there..., Edit, Copy, Delete, Pin, Forward, Share, Email',
  ],
])('the menu of %s', (_, message, facts, labels) => {
  const chat = { canAnswer: true, isConference: false, isSizeView: false, isEditable: true, burst: null };
  const around = { isMeetingRequest: false, canMeetThere: false, liveShare: null, hasTrack: false };
  const choices = menuChoices({ ...chat, ...around, ...facts, message: { ...text, ...message } });
  expect(choices.map(({ label }) => label).join(', ')).toBe(`${labels}, Cancel`);
});

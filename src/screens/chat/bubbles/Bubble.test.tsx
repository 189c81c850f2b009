import { afterEach, expect, test, vi } from 'vitest';
import { text } from '../../../../test/chatOnPhone';
import { type Drawn, drawOnPhone } from '../../../../test/drawOnPhone';
import { dayPalette, nightPalette } from '../../../core/ui/palettes';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { Bubble } from './Bubble';
import type { ChatRow } from './chatRow';

let drawn: Drawn;
afterEach(() => drawn.leave());

const report = { filename: 'report.pdf', filesize: 2_500_000 };
const question = text(1);
const message = text(2, { label: 'Read this', pending: true, metadata: { ...report, label: 'Read this' } });
const row: ChatRow = {
  currentMessage: message,
  previousMessage: question,
  nextMessage: null,
  position: 'right',
  palette: dayPalette,
  shortSide: 390,
  orderBy: 'timestamp',
  dayLines: 'names',
  isRoom: false,
  quotedById: new Map(),
  today: '',
  peer: null,
  canReply: true,
  replyTargetId: null,
  focusedMessageId: null,
  fullSize: false,
  messagesById: new Map([[question._id, question]]),
  replyMessages: new Map(),
  mediaLabels: new Map(),
  imageGroups: new Map(),
  audioDurations: new Map(),
  transferProgress: { m2: { stage: 'upload', progress: 40 } },
  locationData: {},
  localOwnerCoordsByMid: {},
  mirrorRole: null,
  shareRows: [],
  names: 'Alice, bob',
  hasBeenSeen: new Set(),
};

const saying = (change: Partial<ChatMessage>): Partial<ChatRow> => ({ currentMessage: { ...message, ...change } });
const moving = (stage: 'upload' | 'decrypt', progress: number): Partial<ChatRow> => ({
  transferProgress: { m2: { stage, progress } },
});

async function drawingsAfter(...changes: (() => Partial<ChatRow>)[]): Promise<number> {
  const renderMessageText = vi.fn(() => null);
  const others = {
    renderMessageText,
    onPress: vi.fn(),
    onLongPress: vi.fn(),
    scrollToMessage: vi.fn(),
    onResend: vi.fn(),
  };
  let now = row;
  drawn = await drawOnPhone(<Bubble {...now} {...others} />);
  renderMessageText.mockClear();
  for (const change of changes) {
    now = { ...now, ...change() };
    await drawn.draw(<Bubble {...now} {...others} />);
  }
  return renderMessageText.mock.calls.length;
}

test.each<[string, Partial<ChatRow>]>([
  ['a tick', saying({ received: true })],
  ['another text', saying({ text: 'Text two' })],
  ['a failure', saying({ failed: true })],
  ['a pin', saying({ pinned: true })],
  ['a caption that was taken away', { ...saying({ metadata: report }), mediaLabels: new Map([['m2', '']]) }],
  ['progress', moving('upload', 50)],
  ['the next stage', moving('decrypt', 10)],
  ['the end of a transfer', { transferProgress: {} }],
  ['the question that it answers', { replyMessages: new Map([['m2', 'm1']]) }],
  ['a reply to another message', { replyTargetId: 'm1' }],
  ['a jump to it', { focusedMessageId: 'm2' }],
  ['a neighbour below', { nextMessage: text(4) }],
  ['the night', { palette: nightPalette }],
  ['a phone that is unfolded', { shortSide: 700 }],
])('%s draws a bubble anew', async (_, change) => expect(await drawingsAfter(() => change)).toBe(1));

test.each<[string, Partial<ChatRow>]>([
  ['the same in another object', saying({})],
  ['a text that is gone for a moment', saying({ text: null })],
  ['a caption that is gone for a moment', saying({ metadata: report })],
  ['progress that steps back', moving('upload', 30)],
  [
    'what happens to other messages',
    { transferProgress: { ...row.transferProgress, m1: { stage: 'upload', progress: 1 } } },
  ],
  ['a jump to another message', { focusedMessageId: 'm1' }],
  ['a neighbour of the other side', { nextMessage: text(3) }],
])('%s leaves a bubble as it is', async (_, change) => expect(await drawingsAfter(() => change)).toBe(0));

test.each<[string, Partial<ChatRow>[]]>([
  ['at once', [saying({ text: null, received: true })]],
  ['later', [saying({ text: null }), saying({ text: null, received: true })]],
])('a text that is gone for a moment hides no tick that comes %s', async (_, changes) =>
  expect(await drawingsAfter(...changes.map((change) => () => change))).toBe(1),
);

test('a file that has come is noticed, though its record changes in place', async () => {
  const arrives = (): Partial<ChatRow> => {
    Object.assign(message.metadata, { local_url: '/documents/report.pdf' });
    return saying({});
  };
  expect(await drawingsAfter(arrives)).toBe(1);
});

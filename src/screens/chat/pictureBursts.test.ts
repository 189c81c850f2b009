import { expect, test } from 'vitest';
import type { ChatMessage } from '../../foundation/chatMessage';
import { nextColumns, pictureBursts } from './pictureBursts';

const START = Date.UTC(2026, 2, 5, 12);

/** "p" a picture, "t" a text, "q" somebody else's picture, "w" one on its way; each with the seconds since the first one. */
function conversation(...said: [kind: 'p' | 't' | 'q' | 'w', seconds: number][]): ChatMessage[] {
  const messages = said.map(([kind, seconds], place) => ({
    _id: String(place),
    key: String(place),
    createdAt: new Date(START + 1000 * seconds),
    direction: kind === 'q' ? ('outgoing' as const) : ('incoming' as const),
    user: {},
    contentType: 'text/plain',
    ...(kind === 't' ? { text: 'Hi' } : {}),
    image: kind === 'p' || kind === 'q' ? 'data:,' : null,
    metadata: kind === 'w' ? { filename: 'sea.jpg' } : {},
  }));
  return messages.toReversed();
}

const bursts = (messages: ChatMessage[], captions = new Map<string, string>(), hidden: string[] = []): string[] => {
  const listed = new Map(messages.flatMap(({ _id }) => (hidden.includes(_id) ? [] : [[_id, true]])));
  return [...pictureBursts(messages, captions, listed).imageGroups.values()].map((ids) => ids.join(''));
};

test.each<[string, ChatMessage[], string[]]>([
  ['sent within five minutes of each other', conversation(['p', 0], ['p', 300], ['p', 600]), ['012']],
  ['after a longer pause', conversation(['p', 0], ['p', 300.001], ['p', 400]), ['12']],
  ['around a text', conversation(['p', 0], ['p', 1], ['t', 2], ['p', 3], ['p', 4]), ['01', '34']],
  ['from both sides', conversation(['p', 0], ['q', 1], ['q', 2]), ['12']],
  ['while one is on its way', conversation(['p', 0], ['w', 1], ['p', 2]), ['012']],
  ['one alone', conversation(['p', 0], ['t', 1]), []],
])('pictures %s', (_, messages, expected) => expect(bursts(messages)).toEqual(expected));

test('a caption begins another burst, and what is not listed still separates', () => {
  const four = conversation(['p', 0], ['p', 1], ['p', 2], ['p', 3]);
  expect(bursts(four, new Map([['2', 'Trip']]))).toEqual(['01', '23']);
  expect(bursts(four, new Map([['2', '']]))).toEqual(['0123']);
  expect(bursts(four, new Map(), ['0'])).toEqual(['123']);
  expect(bursts(conversation(['p', 0], ['t', 1], ['p', 2]), new Map(), ['1'])).toEqual([]);
});

test('the grid button leads through the numbers of columns', () => {
  const lead = (count: number, steps: number): number[] => {
    const seen: number[] = [];
    for (let step = 0; step < steps; step++) seen.push(nextColumns(count, seen.at(-1)));
    return seen;
  };
  expect(lead(3, 3)).toEqual([1, 2, 1]);
  expect(lead(6, 4)).toEqual([1, 2, 3, 1]);
  expect(nextColumns(3, 3)).toBe(1);
});

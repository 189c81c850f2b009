import { expect, test } from 'vitest';
import { arrange, gridFor, lineStatus, type PictureView } from './tileRules';

interface Person {
  id: string;
}
const everybody = ['ann', 'ben', 'cleo', 'dan', 'eve'].map((id) => ({ id }));
const me = { id: 'me' };

/** "me ann | ben", with the own picture behind a slash where it stands apart. */
function picture(change: Partial<PictureView<Person>>): string {
  const people = change.people ?? everybody.slice(0, 2);
  const { own, thumbnails, tiles } = arrange<Person>({
    people,
    pinned: [],
    occupants: people.map(({ id }) => id),
    stalled: new Set(),
    silent: new Set(),
    myself: me,
    floats: false,
    ...change,
  });
  const large = tiles.map(({ label, person }) => (label ? `${person.id} (${label})` : person.id)).join(' ');
  const small = thumbnails.map(({ id }) => id).join(' ');
  return `${large}${small && ` | ${small}`}${own ? ` / ${own}` : ''}`;
}

test.each<[string, Partial<PictureView<Person>>, string]>([
  ['nobody else is there', { people: [] }, ' / alone'],
  ['there are two others', {}, 'me ann ben'],
  ['there are five others: each has a place', { people: everybody }, 'me ann ben cleo | dan eve'],
  ['the own camera is off', { people: everybody, myself: null }, 'ann ben cleo dan | eve'],
  ['the own picture lies over the others', { people: everybody, floats: true }, 'ann ben cleo dan | eve / floating'],
  ['the only other picture has stopped', { people: [{ id: 'ann' }], stalled: new Set(['ann']) }, 'ann / floating'],
  ['somebody has lost their place', { occupants: ['ben'] }, 'me ben'],
  ['one is the speaker', { pinned: [{ id: 'ben' }] }, 'ben (Main speaker)'],
  ['the user is the speaker', { pinned: [me] }, 'me (Main speaker)'],
  ['of two speakers one has stopped', { pinned: everybody.slice(0, 2), stalled: new Set(['ann']) }, 'ben (Speaker 1)'],
  ['there are three speakers', { people: everybody, pinned: everybody.slice(1, 4) }, 'ben cleo dan'],
  ['the speaker sends nothing', { pinned: [{ id: 'ben' }], silent: new Set(['ben']) }, 'me ann ben'],
])('when %s', (_when, change, expected) => expect(picture(change)).toBe(expected));

test.each([
  [1, false, [1, 1]],
  [2, true, [2, 1]],
  [3, false, [1, 3]],
  [4, true, [2, 2]],
])('%s tiles, on its side: %s', (tiles, isLandscape, [columns, rows]) =>
  expect(gridFor(tiles, isLandscape)).toEqual({ columns, rows }),
);

test.each([
  [3, 100, ''],
  [4, 400, '4% loss'],
  [0, 101, '101 ms'],
  [100, null, 'No media'],
])('%s %% lost and %s ms late reads "%s"', (loss, latency, text) => expect(lineStatus({ latency, loss })).toBe(text));

import { expect, test } from 'vitest';
import type { RoomPerson } from '../../nuvrartc/types';
import { byName, choiceOf, isComplete, type SpeakerChoice, speakersIn, withMode, withPick } from './speakerChoice';

const person = (id: string): RoomPerson => ({
  id,
  publisherId: id,
  identity: { uri: `${id}@a.test`, displayName: '' },
  streams: [],
});
const [ann, ben, cleo] = [person('ann'), person('Ben'), person('cleo')];
const shown = (choice: SpeakerChoice): string =>
  `${choice.mode}: ${choice.slots.map((one) => one?.id ?? '-').join(' ')}${isComplete(choice) ? ' apply' : ''}`;

test.each<[string, SpeakerChoice, string]>([
  ['nobody was chosen', choiceOf([]), 'grid: - - apply'],
  ['three were chosen', choiceOf([ann, ben, cleo]), 'two: ann Ben apply'],
  ['one becomes two', withMode(choiceOf([ann]), 'two'), 'two: ann -'],
  ['two become one', withMode(choiceOf([ann, ben]), 'one'), 'one: ann - apply'],
  ['the one is tapped again', withPick(choiceOf([ann]), ann, 0), 'one: ann - apply'],
  ['one of two is tapped again', withPick(choiceOf([ann, ben]), ben, 1), 'two: ann -'],
  ['the second is picked as the first', withPick(choiceOf([ann, ben]), ben, 0), 'two: Ben -'],
])('when %s', (_when, choice, expected) => expect(shown(choice)).toBe(expected));

test('the chosen are handed on in their order, and the candidates stand by name', () => {
  expect(speakersIn(choiceOf([ben, ann]))).toEqual([ben, ann]);
  expect(byName([cleo, ben, ann])).toEqual([ann, ben, cleo]);
});

import { expect, test } from 'vitest';
import { type ButtonFacts, offeredButtons } from './offeredButtons';

const talking: ButtonFacts = {
  state: 'established',
  reconnecting: false,
  remoteUri: 'bob@alpha.test',
  contact: { tags: [] },
  canShowVideo: true,
  isFlat: false,
};

test.each<[string, Partial<ButtonFacts>, string]>([
  ['a person', {}, 'chat mute route video hangup'],
  ['a number among the contacts', { remoteUri: '+31207654321' }, 'mute route keypad hangup'],
  ['an unknown number', { remoteUri: '+31207654321', contact: null }, 'chat mute route keypad hangup'],
  ['a contact with a telephone', { contact: { tags: ['tel'] } }, 'chat mute route keypad video hangup'],
  ['somebody whose phone rings', { state: 'ringing' }, 'route cancel'],
  ['somebody who is being called again', { reconnecting: true }, 'route cancel'],
  ['somebody who has hung up', { state: 'terminated' }, 'cancel'],
])('a call with %s has its own buttons', (_, facts, buttons) => {
  expect(offeredButtons({ ...talking, ...facts }).join(' ')).toBe(buttons);
});

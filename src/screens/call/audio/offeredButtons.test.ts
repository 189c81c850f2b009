import { expect, test } from 'vitest';
import { type ButtonFacts, offeredButtons } from './offeredButtons';

const talking: ButtonFacts = {
  state: 'established',
  reconnecting: false,
  remoteUri: 'bob@alpha.test',
  contact: { tags: [] },
  canShowVideo: true,
  form: 'upright',
  isRecorded: false,
};

test.each<[string, Partial<ButtonFacts>, string]>([
  ['a person', {}, 'chat mute route video hangup'],
  ['a number among the contacts', { remoteUri: '+31207654321' }, 'mute route keypad hangup'],
  ['an unknown number', { remoteUri: '+31207654321', contact: null }, 'chat mute route keypad hangup'],
  ['a contact with a telephone', { contact: { tags: ['tel'] } }, 'chat mute route keypad video hangup'],
  ['somebody whose phone rings', { state: 'ringing' }, 'route cancel'],
  ['somebody who is being called again', { reconnecting: true }, 'route cancel'],
  ['somebody, on a phone on its side,', { form: 'flat' }, 'chat mute route record info video hangup'],
  ['somebody, on a folded phone,', { form: 'folded' }, 'chat mute route video hangup'],
  [
    'somebody, recorded on a folded phone,',
    { form: 'folded', isRecorded: true },
    'chat mute route record video hangup',
  ],
  ['somebody who has hung up', { state: 'terminated' }, 'cancel'],
])('a call with %s has its own buttons', (_, facts, buttons) => {
  expect(offeredButtons({ ...talking, ...facts }).join(' ')).toBe(buttons);
});

import { expect, test } from 'vitest';
import { chosenScreen, type ScreenFacts } from './chosenScreen';

const seen: ScreenFacts = {
  hasLocalMedia: true,
  showsAudio: false,
  direction: 'outgoing',
  state: 'established',
  reconnecting: false,
};
const lost = { hasLocalMedia: false, state: 'terminated', reconnecting: true } as const;

test.each<[string, Partial<ScreenFacts>, string]>([
  ['whose camera opens', { hasLocalMedia: false, state: null }, 'opening'],
  ['that rings', { state: 'progress' }, 'preview'],
  ['in which both are seen', {}, 'video'],
  ['that is lost', lost, 'video'],
  ['that is lost behind its audio view', { ...lost, showsAudio: true }, 'audio'],
  ['that is placed again', { ...lost, state: null }, 'opening'],
])('a video call %s has its screen', (_, facts, screen) => expect(chosenScreen({ ...seen, ...facts })).toBe(screen));

import { expect, test } from 'vitest';
import { previewTitle } from './previewTitle';

const room = '123456@conference.alpha.test';

test.each([
  [room, room, 'Room 123456'],
  [room, '123456@other.test', 'Room 123456'],
  [room, 'Team', 'Team'],
  [room, 'team@alpha.test', 'team'],
  ['bob@alpha.test', 'Bob', 'Bob'],
])('%s, called %s, is entitled %s', (address, name, title) => expect(previewTitle(address, name)).toBe(title));

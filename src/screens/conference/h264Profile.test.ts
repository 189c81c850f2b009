import { expect, test } from 'vitest';
import { h264ProfileLevelName } from './h264Profile';

test.each([
  ['42e01f', 'Constrained Baseline 3.1'],
  ['640C28', 'Constrained High 4.0'],
  ['42100b', 'Baseline 1b'],
  ['42000b', 'Baseline 1.1'],
  ['4d0029', 'Main 4.1'],
  ['58c01e', 'Constrained Baseline 3.0'],
  ['58401e', 'Extended 3.0'],
  ['f40009', 'High 4:4:4 1b'],
  ['53001f', null],
  ['42e01', null],
  [undefined, null],
])('%s is called %s', (id, name) => expect(h264ProfileLevelName(id)).toBe(name));

import { expect, test } from 'vitest';
import { titleCase } from './texts';

test('a title begins each word with a capital', () => {
  expect(titleCase("call  MISSED o'clock (late)")).toBe("Call  Missed O'clock (Late)");
});

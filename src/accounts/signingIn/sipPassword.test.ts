import { expect, test } from 'vitest';
import { validateSipPassword } from './sipPassword';

test.each([
  ['Secr1t', null],
  ['Secr1', 'at least 6 characters'],
  ['secret1', 'must include upper case'],
  ['SECRET1', 'must include upper case'],
  ['Secrets', 'must include upper case'],
])('"%s" as a password: %s', (password, refusal) => {
  const answer = validateSipPassword(password);
  if (refusal) expect(answer).toContain(refusal);
  else expect(answer).toBeNull();
});

import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';

test('a protected text is readable on its own phone only', async () => {
  const body = memoryPhone('alice');
  const { secrets } = startRun(body).phone;
  const [once, twice] = await Promise.all([secrets.protect('passwörd'), secrets.protect('passwörd')]);
  expect(once).not.toContain('passw');
  expect(once).not.toBe(twice);
  expect(await startRun(body).phone.secrets.reveal(once)).toBe('passwörd');
  await expect(startRun(memoryPhone('mallory')).phone.secrets.reveal(once)).rejects.toThrow();
});

test('a text from before there was protection comes back unchanged', async () => {
  const { secrets } = startRun(memoryPhone('alice')).phone;
  expect(await secrets.reveal('old password')).toBe('old password');
});

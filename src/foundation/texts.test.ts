import { expect, test } from 'vitest';
import { anonymizeEmails } from './anonymizeEmails';
import { titleCase } from './texts';

test('a log shows who wrote to whom, but not who they are', () => {
  const log = 'From <al@a.nl> to b.o@b.co.uk, cc al@a.nl,+31@a.nl; at 12:00 @home x@y';
  expect(anonymizeEmails(log)).toBe(
    'From <alice@example1.com> to bob@example2.com, cc alice@example1.com,+alice2@example1.com; at 12:00 @home x@y',
  );
  expect(anonymizeEmails('')).toBe('');
});

test('a long log without addresses is read once', () => {
  const start = process.cpuUsage();
  anonymizeEmails('a.'.repeat(500_000));
  anonymizeEmails('a@a.'.repeat(250_000));
  expect(process.cpuUsage(start).user).toBeLessThan(1_000_000); // microseconds of work, however busy the machine is
});

test('a title begins each word with a capital', () => {
  expect(titleCase("call  MISSED o'clock (late)")).toBe("Call  Missed O'clock (Late)");
});

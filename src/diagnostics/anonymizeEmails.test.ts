import { expect, test } from 'vitest';
import { anonymizeEmails } from './anonymizeEmails';

test('a log shows who wrote to whom, but not who they are', () => {
  const log = 'From <al@a.nl> to b.o@b.co.uk, cc al@a.nl,+31@a.nl; at 12:00 @home x@y';
  expect(anonymizeEmails(log)).toBe(
    'From <alice@example1.com> to bob@example2.com, cc alice@example1.com,+alice2@example1.com; at 12:00 @home x@y',
  );
  expect(anonymizeEmails('')).toBe('');
});

test('a log tells which lines are about the same person, but neither their name nor their number', () => {
  const people = [
    { name: 'Dave Jones', organization: 'Jones & Sons', uri: 'dave@a.nl', uris: ['+31207654321@a.nl', '020-1234567'] },
    { name: 'Ann "Dave"', organization: '', uri: 'ann@a.nl', uris: [] },
    { name: 'Dave', organization: 'Jones & Sons', uri: 'call@a.nl', uris: [] },
  ];
  const log = `[call] Dave Jones of Jones & Sons, +31207654321, 020-1234567, 0201234567: 0031207654321@a.nl
[call] Dave, not Daves, nor Ann "Dave" <dave@a.nl> "Ann \\"Dave\\"" 20765432199`;
  expect(anonymizeEmails(log, people)).toBe(
    `[call] person1 of organisation3, number1-2, number1-3, number1-3: alice@example1.com
[call] person3, not Daves, nor person2 <bob@example1.com> "person2" 20765432199`,
  );
});

test('a long log without addresses is read once', () => {
  const start = process.cpuUsage();
  anonymizeEmails('a.'.repeat(500_000));
  anonymizeEmails('a@a.'.repeat(250_000));
  const people = Array.from({ length: 5000 }, (_, place) => ({
    name: `Ann ${place}`,
    organization: '',
    uri: '',
    uris: [],
  }));
  anonymizeEmails('Ann Ann 1 '.repeat(100_000), people);
  expect(process.cpuUsage(start).user).toBeLessThan(1_000_000); // microseconds of work, however busy the machine is
});

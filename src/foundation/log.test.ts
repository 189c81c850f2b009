import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { phone, usePhone } from '../platform/phone';
import { auditContactDeletion, getDeletionAuditPath, readDeletionAudit } from './deletionAudit';
import { getLogfilePath, log2file, logLine, setLogAccount, timestampedLog } from './log';
import { currentLog, removeLogFiles } from './logFiles';

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  usePhone(startRun(memoryPhone('alice')).phone);
  setLogAccount(null);
});
afterEach(() => {
  vi.restoreAllMocks();
});

const lines = async (): Promise<string[]> => (await currentLog().read()).split('\r\n').slice(0, -1);
const circular: Record<string, unknown> = {};
circular['self'] = circular;

test.each([
  [['[message] sent', 3, { a: 1 }, null, undefined], '2026-03-07 08:05:01 [message] sent 3 {"a":1} null undefined'],
  [['[call] Outgoing', 3, { call: 1 }], '2026-03-07 08:05:01 [call] Outgoing 3 {"call":1}'],
  [['Incoming CALLS pending'], '2026-03-07 [call] 08:05:01 Incoming CALLS pending'],
  [[{ call: 1 }], '2026-03-07 [call] 08:05:01 {"call":1}'],
  [['callKeep recalls call_id'], '2026-03-07 08:05:01 callKeep recalls call_id'],
  [[circular], '2026-03-07 08:05:01 [Unserializable object]'],
  [[], '2026-03-07 08:05:01'],
])('%j is logged as "%s"', (values, line) => {
  expect(logLine(new Date(2026, 2, 7, 8, 5, 1), values)).toBe(line);
});

test('an error is one line: its name, message and stack', async () => {
  timestampedLog(Object.assign(new Error('boom'), { stack: 'Error: boom\n  at work' }));
  expect((await lines())[0]).toMatch(/ Error: boom \| Error: boom \\n {3}at work$/);
});

test('the log follows the signed-in account', async () => {
  log2file('nobody is signed in');
  setLogAccount('ali ce/@a.test');
  log2file('one\r\ntwo\nthree \n');
  expect(getLogfilePath()).toMatch(/\/logs\.ali_ce_@a\.test\.txt$/);
  expect(getDeletionAuditPath()).toMatch(/\/logs\.ali_ce_@a\.test\.deletions\.txt$/);
  expect(await lines()).toEqual(['one \\n two \\n three']);
  setLogAccount('');
  expect(await lines()).toEqual(['nobody is signed in']);
});

test('shortening the log loses no line that comes meanwhile', async () => {
  log2file('old');
  const shortened = currentLog().rewrite((text) => text.replace('old', 'kept'));
  log2file('new');
  log2file('newer');
  await shortened;
  expect(await lines()).toEqual(['kept', 'new', 'newer']);
});

test('what is logged before the phone is there comes first once it is', async () => {
  const { phone } = startRun(memoryPhone('bob'));
  usePhone(undefined as never);
  log2file('early');
  usePhone(phone);
  log2file('late');
  expect(await lines()).toEqual(['early', 'late']);
});

test('a full phone costs a line, not the app', async () => {
  vi.spyOn(phone.files, 'appendText').mockRejectedValueOnce(new Error('No space left'));
  log2file('lost');
  await expect.poll(() => console.log).toHaveBeenCalledWith('No space left');
  log2file('written');
  expect(await lines()).toEqual(['written']);
});

test('an account that leaves takes its log and its audit along', async () => {
  setLogAccount('alice@a.test');
  auditContactDeletion('bob');
  const paths = [getLogfilePath(), getDeletionAuditPath()];
  setLogAccount(null);
  expect(await removeLogFiles('alice@a.test')).toEqual([]);
  expect(await Promise.all(paths.map((path) => phone.files.exists(path)))).toEqual([false, false]);
  expect(await removeLogFiles('alice@a.test')).toHaveLength(2);
});

test('the audit keeps the first deletions and says how many it dropped', async () => {
  expect(await readDeletionAudit()).toBe('');
  const entries = (count: number): string => Array.from({ length: count }, (_, entry) => `entry ${entry}\r\n`).join('');
  await phone.files.writeText(getDeletionAuditPath(), entries(4048));
  auditContactDeletion('bob\nby hand', false);
  await expect.poll(readDeletionAudit).toMatch(/\r\n\d{4}-\S+Z bob \\n by hand\r\n$/);
  vi.spyOn(phone.files, 'writeText');
  auditContactDeletion('carol');
  auditContactDeletion('dave');
  await expect
    .poll(readDeletionAudit)
    .toMatch(
      /entry 3999\r?\r\n\S+Z AUDIT TRUNCATED — file reached 405[12] lines; newest entries beyond 4000 dropped\r\n$/,
    );
  expect(phone.files.writeText).toHaveBeenCalledOnce();
  expect(await lines()).toEqual([
    expect.stringContaining('[trash] [audit] carol'),
    expect.stringContaining('[trash] [audit] dave'),
  ]);
});

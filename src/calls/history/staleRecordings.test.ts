import { expect, onTestFinished, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../../test/memoryPhone';
import { phone, usePhone } from '../../platform/phone';
import { removeForgottenCopies } from './staleRecordings';

test('copies for other apps, and forgotten photos and memos, go after three days, and no memo that is being recorded', async () => {
  usePhone(startRun(memoryPhone('alice')).phone);
  const { files } = phone;
  const folders = ['shared/1', 'picked/1', 'voice-memos/1', 'voice-memos/2'].map((name) => `${files.caches}/${name}`);
  for (const folder of folders) await files.makeFolder(folder);
  for (const folder of folders.slice(0, 3)) await files.writeText(`${folder}/a`, 'a');
  const log = `${files.caches}/2026-03-05_12-00-00-nuvra-logs-alice.txt`;
  await files.writeText(log, 'dialled carol');
  const left = (): Promise<boolean[]> => Promise.all([...folders, log].map((path) => files.exists(path)));
  await removeForgottenCopies();
  expect(await left()).toEqual([true, true, true, true, true]);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 73 * 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  await removeForgottenCopies();
  expect(await left()).toEqual([false, false, false, true, false]);
});

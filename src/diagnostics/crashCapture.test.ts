import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import {
  CRASH_RECORDS_KEY,
  crashRecord,
  getCrashRecords,
  installCrashCapture,
  pruneCrashRecords,
} from './crashCapture';

test('no error is lost, whatever happens while older ones are read or forgotten', async () => {
  const { phone } = startRun(memoryPhone('alice'));
  let rejected: (reason: unknown) => void = () => undefined;
  usePhone({ ...phone, errors: { ...phone.errors, onRejection: (heard) => void (rejected = heard) } });
  const ofYesterday = crashRecord(new Error('yesterday'), true, 'uncaughtException', Date.now() - 86_400_000);
  await phone.keyValue.set(CRASH_RECORDS_KEY, JSON.stringify([ofYesterday]));
  const kept = async (): Promise<string[]> => (await getCrashRecords()).map(({ message }) => message);

  installCrashCapture();
  rejected(new Error('at the start'));
  await expect.poll(kept).toEqual(['yesterday', 'at the start']);

  const forgetting = pruneCrashRecords(Date.now() - 3_600_000);
  rejected(new Error('meanwhile'));
  await forgetting;
  await expect.poll(kept).toEqual(['at the start', 'meanwhile']);
});

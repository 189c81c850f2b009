import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { Permission, PermissionAnswer } from '../platform/permissions';
import { usePhone } from '../platform/phone';
import { readLocationPermission } from './permission';

test.each<
  [os: 'android' | 'ios', apiLevel: number, precise: PermissionAnswer, always: PermissionAnswer, level: string]
>([
  ['android', 34, 'granted', 'granted', 'always'],
  ['android', 34, 'granted', 'denied', 'foregroundOnly'],
  ['android', 28, 'granted', 'unavailable', 'always'],
  ['android', 34, 'denied', 'denied', 'undetermined'],
  ['android', 34, 'blocked', 'denied', 'blocked'],
  ['ios', 0, 'granted', 'granted', 'always'],
  ['ios', 0, 'granted', 'denied', 'whenInUse'],
  ['ios', 0, 'denied', 'denied', 'undetermined'],
  ['ios', 0, 'blocked', 'denied', 'blocked'],
])('%s %i with "%s" in front and "%s" always: %s', async (os, apiLevel, precise, always, level) => {
  const { phone } = startRun(memoryPhone('alice', { os, ...(apiLevel && { apiLevel }) }));
  const check = async (permission: Permission): Promise<PermissionAnswer> =>
    permission === 'location' ? precise : always;
  usePhone({ ...phone, permissions: { ...phone.permissions, check } });
  expect(await readLocationPermission()).toBe(level);
});

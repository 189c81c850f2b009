import { afterEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { phone, usePhone } from '../platform/phone';
import { Immersive, OverlayPermission, Proximity } from './deviceShims';

const takePhone = (os: 'android' | 'ios'): void => usePhone(startRun(memoryPhone('alice', { os })).phone);
afterEach(() => vi.restoreAllMocks());

test('a malformed event of the proximity sensor counts as far', () => {
  takePhone('ios');
  const heard: boolean[] = [];
  Proximity.addListener(({ proximity }) => heard.push(proximity));
  for (const event of [{ isNear: true }, {}, undefined]) phone.events.emit('Proximity', event);
  expect(heard).toEqual([true, false, false]);
});

test('what only Android knows does nothing on an iPhone, and its failures stay with it', async () => {
  takePhone('ios');
  await expect(OverlayPermission.checkForDisplayOverOtherAppsPermission()).resolves.toBe(true);
  Immersive.on();
  takePhone('android');
  const bridge = phone.modules.NuvraBridge!;
  const refusal = new Error('declined');
  vi.spyOn(bridge, 'checkForDisplayOverOtherAppsPermission').mockRejectedValue(refusal);
  await expect(OverlayPermission.checkForDisplayOverOtherAppsPermission()).rejects.toBe(refusal);
  vi.spyOn(bridge, 'setImmersive').mockImplementation(() => {
    throw new Error('no window');
  });
  const log = vi.spyOn(console, 'log').mockReturnValue();
  Immersive.off();
  expect(log).toHaveBeenCalledExactlyOnceWith('Immersive.off failed:', 'no window');
});

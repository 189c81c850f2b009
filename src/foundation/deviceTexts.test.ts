import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import * as texts from './deviceTexts';

test.each([
  ['Fairphone', 'FP5', '1.2.3', 'Tesmo Mobile 1.2.3 (Fairphone FP5 on Android 14)'],
  ['nokia', 'Nokia G42', ' ', 'Tesmo Mobile (Nokia G42 on Android 14)'],
  ['', ' Pixel ', '2', 'Tesmo Mobile 2 (Pixel on Android 14)'],
])('a "%s" "%s" with version "%s" calls itself "%s"', (brand, model, appVersion, userAgent) => {
  const { phone } = startRun(memoryPhone('alice'));
  usePhone({ ...phone, device: { ...phone.device, os: 'android', osVersion: '14', brand, model, appVersion } });
  texts.describeDevice();
  expect(texts.USER_AGENT).toBe(userAgent);
});

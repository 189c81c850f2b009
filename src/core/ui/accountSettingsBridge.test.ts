import { expect, test, vi } from 'vitest';
import { getAccountSetting, registerApp, setAccountSetting } from './accountSettingsBridge';

test('settings are read and written once the root is there', async () => {
  expect(getAccountSetting('privacy.dnd')).toBeUndefined();
  await expect(setAccountSetting('privacy.dnd', true)).resolves.toBeUndefined();

  const store = vi.fn(async () => 'stored');
  registerApp({ state: { accountSetting: { disclaimers: { 'calls.at': 7 } } }, setAccountSetting: store });
  expect(getAccountSetting('disclaimers.calls.at')).toBe(7);
  await expect(setAccountSetting('no section', 1)).resolves.toBe('stored');
  expect(store).toHaveBeenCalledWith('no section', 1);
});

test.each(['disclaimers', '.at', 'disclaimers.', 'elsewhere.at'])('"%s" names no setting', (path) => {
  expect(getAccountSetting(path)).toBeUndefined();
});

import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import { registerApp } from '../core/ui/accountSettingsBridge';
import { PreferencesModal, type PreferencesModalProps } from './PreferencesModal';

let screen: Drawn;
afterEach(() => screen.leave());

const dialog = (change: Partial<PreferencesModalProps>): React.ReactNode => (
  <PreferencesModal
    {...({
      show: true,
      close: vi.fn(),
      encryptionMode: 'sdes',
      telReplaceLeadingZero: '',
      ...change,
    } as PreferencesModalProps)}
  />
);
const chosen = (): string[] =>
  [...document.querySelectorAll('[role="radio"][aria-checked="true"]')].map((one) => one.ariaLabel!);

test.each([
  ['zrtp_optional', 'H264', ['VP9', 'Enabled', 'Off']],
  ['zrtp_mandatory', 'VP8', ['VP8', 'Enabled', 'On']],
  ['sdes', 'H264', ['H264', 'Disabled', '20 MB']],
])('with %s and %s, the choices are %j', async (encryptionMode, preferredVideoCodec, expected) => {
  const setEncryptionMode = vi.fn();
  const stored = { encryptionMode, preferredVideoCodec, maxEncryptFileSize: 7, dtmfMode: 'inband', setEncryptionMode };
  screen = await drawOnPhone(dialog(stored));
  await screen.press('Expand advanced settings');
  expect(chosen()).toEqual(expect.arrayContaining([...expected, '480p', '20 MB']));
  expect(chosen()).not.toContain('SIP INFO');
  expect(screen.find('H264')!.ariaDisabled === 'true').toBe(encryptionMode !== 'sdes');
  await screen.press('Enabled');
  expect(setEncryptionMode).toHaveBeenLastCalledWith(encryptionMode === 'sdes' ? 'zrtp_optional' : encryptionMode);
});

test('calls are recorded by themselves only for who has agreed to it', async () => {
  const disclaimers: Record<string, unknown> = {};
  const setAccountSetting = async (path: string, value: unknown): Promise<void> => {
    disclaimers[path.replace('disclaimers.', '')] = value;
  };
  registerApp({ state: { accountSetting: { disclaimers } }, setAccountSetting });
  const setEnableAudioRecording = vi.fn();
  screen = await drawOnPhone(dialog({ enableAudioRecording: false, setEnableAudioRecording }));
  await screen.press('Expand advanced settings');
  await screen.press('Recording Off');
  await screen.press('Decline call recording');
  expect(setEnableAudioRecording).not.toHaveBeenCalled();
  await screen.press('Recording Off');
  await screen.press('I agree and enable automatic call recording');
  expect(setEnableAudioRecording).toHaveBeenLastCalledWith(true);
  expect(disclaimers).toEqual({ callRecording: true, callRecordingAt: expect.any(Number) });

  await screen.press('View call recording disclaimer');
  await screen.press('Opt out — disable automatic call recording');
  expect(setEnableAudioRecording).toHaveBeenLastCalledWith(false);
  expect(disclaimers).toEqual({ callRecording: false, callRecordingAt: 0 });
});

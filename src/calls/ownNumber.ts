import { textSetting } from '../accounts/settings/settingRules';
import { operations } from '../core/operations';
import { isPhoneNumber } from '../foundation/addresses';
import { userPart } from '../foundation/addressParts';
import { getPhoneNumber } from '../foundation/deviceTexts';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';

/** The number that people see when the user calls their telephone. */
export const ownNumber = operations({
  /** Only Android lets an app ask. */
  async requestPhonePermission(): Promise<boolean> {
    if (phone.device.os !== 'android') return false;
    await phone.permissions.request('notifications');
    const isGranted = (await phone.permissions.request('phone-numbers')) === 'granted';
    if (!isGranted) timestampedLog('Phone permission denied');
    return isGranted;
  },

  /** Empty when the phone does not tell. */
  async readDevicePhoneNumber(): Promise<string> {
    try {
      if (!(await this.requestPhonePermission())) return '';
      const number = await getPhoneNumber();
      return number === 'unknown' ? '' : number;
    } catch (error) {
      timestampedLog('[call] the own number cannot be read:', error);
      return '';
    }
  },

  /** True when dialling may go on: telephone numbers need a number of the user's own. */
  async ensurePstnCallerIdCaptured(targets: string | readonly string[]): Promise<boolean> {
    if (![targets].flat().some((target) => isPhoneNumber(userPart(target)))) return true;
    if (textSetting(this.state.accountSetting, 'account', 'myPhoneNumber', '')) return true;
    const number = await this.readDevicePhoneNumber();
    if (number) this.setMyAccountPhoneNumber(number);
    return Boolean(number);
  },
});

import { operations } from '../core/operations';

export const preferenceSwitches = operations({
  toggleDevMode(): void {
    void this.setAccountSetting('device.devMode', !this.state.accountSetting['device']?.['devMode']);
  },

  toggleChatSounds(): void {
    const on = !this.state.accountSetting['device']?.['chatSounds'];
    this.postSystemNotification(on ? 'Play chat sounds' : 'No chat sounds');
    void this.setAccountSetting('device.chatSounds', on);
  },
});

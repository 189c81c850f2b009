import { operations } from '../core/operations';
import type { CommunicationsDevices } from '../platform/modules';
import { phone } from '../platform/phone';

/** What the phone tells of its sound devices, and with them whether it is folded. */
export const audioDevices = operations({
  async getAudioState(): Promise<void> {
    this.owned.add(phone.events.on('CommunicationsDevicesChanged', this._audioDevicesChanged));
    phone.modules.AudioRouteModule?.getEvent();
  },

  _audioDevicesChanged({ folded }: CommunicationsDevices): void {
    if (folded !== this.state.isFolded) this.setState({ isFolded: folded });
  },
});

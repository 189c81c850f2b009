import type { ReactNode } from 'react';
import { Preview } from './Preview';
import { operations } from '../../core/operations';

/** The user's own camera and microphone, before anybody is called. */
export const previewRoute = operations({
  startPreview(): void {
    void this.getLocalMedia({ audio: true, video: true }, '/preview');
  },

  preview(): ReactNode {
    const { cameraDevice, micDevice } = this.state.accountSetting['device'] ?? {};
    return (
      <Preview
        localMedia={this.state.localMedia}
        isLandscape={this.isLandscape}
        systemMessage={this.state.navbarSystemMessage}
        hangupCall={this.hangupCall}
        setDevice={(device) => void this.setDevice(device)}
        selectedDevices={{ camera: idOf(cameraDevice), mic: idOf(micDevice) }}
      />
    );
  },
});

const idOf = (chosen: unknown): string | null => {
  const { deviceId } = Object(chosen) as { deviceId?: unknown };
  return typeof deviceId === 'string' ? deviceId : null;
};

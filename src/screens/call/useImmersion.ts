import { useEffect } from 'react';
import { Immersive } from '../../calls/deviceShims';
import { phone } from '../../platform/phone';

/** While a picture has the screen to itself, the bars of the system go too. */
export function useImmersion(isOn: boolean, enableFullScreen: () => void, disableFullScreen: () => void): void {
  useEffect(() => {
    if (!isOn) return;
    phone.window.setStatusBar({ hidden: true });
    if (phone.device.os === 'android') {
      Immersive.on();
      enableFullScreen();
    }
    return () => {
      phone.window.setStatusBar({ hidden: false });
      if (phone.device.os !== 'android') return;
      Immersive.off();
      disableFullScreen();
    };
  }, [isOn, enableFullScreen, disableFullScreen]);
}

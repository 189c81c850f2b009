import type { NativeModules } from '../../src/platform/modules';
import type { Run } from '../Run';
import type { Screen } from '../Screen';
import type { AppPlace } from './AppPlace';

const AUDIO = { selected: null, inputs: [], outputs: [], mode: 'MODE_NORMAL' };

export function modulesFor(screen: Screen, place: AppPlace, run: Run): NativeModules {
  const isAndroid = screen.view.os === 'android';
  return {
    NuvraBridge: isAndroid
      ? {
          setActiveChat: () => undefined,
          setActiveCall: () => undefined,
          setInConference: () => undefined,
          setAppActive: () => undefined,
          setImmersive: (isImmersive) => screen.change({ isImmersive }),
          minimizeApp: () => place.moveTo('background'),
          bringAppToForeground: () => place.moveTo('front'),
          refreshSystemInsets: () => undefined,
          showSuppressedCallNotification: () => undefined,
          checkForDisplayOverOtherAppsPermission: async () => true,
          askForDisplayOverOtherAppsPermission: async () => true,
          getSystemFontWeightAdjustment: () => 0,
          consumeLaunchMessageUri: () => null,
          consumeVoiceCommandTs: () => 0,
        }
      : null,
    SharedDataModule: null,
    APNSTokenModule: null,
    UnreadModule: null,
    AudioRouteModule: {
      getEvent: () => run.emit('CommunicationsDevicesChanged', { ...AUDIO, folded: screen.view.isFolded }),
    },
    CallEventModule: null,
    IdleTimerModule: null,
    ThumbnailServiceModule: null,
    NativeLogger: null,
    AppExitInfo: null,
  };
}

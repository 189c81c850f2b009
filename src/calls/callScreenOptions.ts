import { phone } from '../platform/phone';

const ios = {
  appName: 'Tesmo',
  callGroups: 1,
  callsPerGroup: 2,
  hasVideo: true,
  listsRecentCalls: true,
  icon: 'Image-1',
  handleKinds: ['number', 'email', 'generic'],
  reachableWithinMs: 61_000,
};

const android = {
  isSelfManaged: true,
  icon: 'phone_account_icon',
  permission: {
    title: 'Calling account permission',
    message: 'Please allow Tesmo inside All calling accounts',
    cancelButton: 'Deny',
    okButton: 'Allow',
  },
  foregroundService: {
    channelId: 'com.dorvane.nuvra',
    channelName: 'Foreground service for Nuvra',
    notificationTitle: 'Tesmo is running in the background',
  },
};

/** What the phone's call screen needs to know once. */
export const callScreenOptions = (): Record<string, unknown> => (phone.device.os === 'ios' ? ios : android);

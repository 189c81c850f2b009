type ByDeviceType = Readonly<Record<string, string>>;

type Icon = 'bluetooth-audio' | 'headphones' | 'microphone' | 'phone-in-talk' | 'volume-high';
type IconByDeviceType = Readonly<Record<string, Icon>>;

export const availableAudioDeviceNames: ByDeviceType = {
  BUILTIN_EARPIECE: 'Earpiece',
  WIRED_HEADSET: 'Wired headset',
  USB_HEADSET: 'USB headset',
  BLUETOOTH_SCO: 'Bluetooth',
  BUILTIN_SPEAKER: 'Speaker',
};

export const availableAudioDevicesIconsMap: IconByDeviceType = {
  BUILTIN_EARPIECE: 'phone-in-talk',
  WIRED_HEADSET: 'headphones',
  USB_HEADSET: 'headphones',
  BLUETOOTH_SCO: 'bluetooth-audio',
  BUILTIN_SPEAKER: 'volume-high',
};

export const inputDeviceNames: ByDeviceType = {
  BUILTIN_MIC: 'Built-in microphone',
  WIRED_HEADSET: 'Wired headset mic',
  USB_HEADSET: 'USB headset mic',
  BLUETOOTH_SCO: 'Bluetooth mic',
};

export const inputDeviceIconsMap: IconByDeviceType = {
  BUILTIN_MIC: 'microphone',
  WIRED_HEADSET: 'headphones',
  USB_HEADSET: 'headphones',
  BLUETOOTH_SCO: 'bluetooth-audio',
};

export interface Microphone {
  type: string;
  name: string;
  icon: Icon;
}

/** As the phone lists it. */
export interface AvailableMicrophone {
  type?: string;
  name?: string;
}

const BUILT_IN = 'BUILTIN_MIC';
const headsets = ['BLUETOOTH_SCO', 'USB_HEADSET', 'WIRED_HEADSET'];

/** The microphone that goes with where the sound comes out. */
export function getActiveInputDevice(output: string, available?: readonly AvailableMicrophone[] | null): Microphone {
  const type = headsets.includes(output) ? output : BUILT_IN;
  return microphone(type, available?.find((input) => input.type === type)?.name);
}

/** The microphone that a recording takes when nothing says where the sound comes out. */
export function pickActiveInputFromList(available?: readonly AvailableMicrophone[] | null): Microphone {
  const preferred = [...headsets, BUILT_IN].map((type) => available?.find((input) => input.type === type));
  const chosen = preferred.find(Boolean) ?? available?.[0];
  return microphone(chosen?.type || BUILT_IN, chosen?.name);
}

function microphone(type: string, ownName?: string): Microphone {
  const hasOwnName = type !== BUILT_IN && ownName && ownName !== 'UNKNOWN';
  return {
    type,
    name: hasOwnName ? ownName : (inputDeviceNames[type] ?? 'Microphone'),
    icon: inputDeviceIconsMap[type] ?? 'microphone',
  };
}

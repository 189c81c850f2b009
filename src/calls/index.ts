import { audioDevices } from './audioDevices';

export const callOperations = [audioDevices] as const;

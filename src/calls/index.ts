import { audioDevices } from './audioDevices';
import { audioReactions } from './audioReactions';
import { callMedia } from './callMedia';
import { callSignals } from './callSignals';
import { endOfCall } from './endOfCall';

export const callOperations = [audioDevices, audioReactions, callMedia, callSignals, endOfCall] as const;

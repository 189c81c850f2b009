import { audioDevices } from './audioDevices';
import { audioReactions } from './audioReactions';
import { callMedia } from './callMedia';
import { callOnScreen } from './callOnScreen';
import { callSignals } from './callSignals';
import { endOfCall } from './endOfCall';

export const callOperations = [audioDevices, audioReactions, callMedia, callOnScreen, callSignals, endOfCall] as const;

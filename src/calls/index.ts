import { answering } from './answering';
import { audioDevices } from './audioDevices';
import { audioReactions } from './audioReactions';
import { audioRoutes } from './audioRoutes';
import { autodialing } from './autodialing';
import { callControls } from './callControls';
import { callLinks } from './callLinks';
import { callMedia } from './callMedia';
import { callOnScreen } from './callOnScreen';
import { callSignals } from './callSignals';
import { callsFromOutside } from './callsFromOutside';
import { callStates } from './callStates';
import { callSwap } from './callSwap';
import { chatDuringCall } from './chatDuringCall';
import { endOfCall } from './endOfCall';
import { hangingUp } from './hangingUp';
import { incomingCalls } from './incomingCalls';
import { localMedia } from './localMedia';
import { mediaPermissions } from './mediaPermissions';
import { nativeCallFlags } from './nativeCallFlags';
import { ownNumber } from './ownNumber';
import { proximity } from './proximity';
import { pstnGate } from './pstnGate';
import { revival } from './revival';
import { silencedCalls } from './silencedCalls';
import { startingCalls } from './startingCalls';
import { tones } from './tones';

export const callOperations = [
  answering,
  audioDevices,
  audioReactions,
  audioRoutes,
  autodialing,
  callControls,
  callLinks,
  callMedia,
  callOnScreen,
  callSignals,
  callsFromOutside,
  callStates,
  callSwap,
  chatDuringCall,
  endOfCall,
  hangingUp,
  incomingCalls,
  localMedia,
  mediaPermissions,
  nativeCallFlags,
  ownNumber,
  proximity,
  pstnGate,
  revival,
  silencedCalls,
  startingCalls,
  tones,
] as const;

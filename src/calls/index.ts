import { answering } from './answering';
import { autoAnswer } from './autoAnswer';
import { autodialing } from './autodialing';
import { callControls } from './callControls';
import { callers } from './callers';
import { callEvents } from './callEvents';
import { callMedia } from './callMedia';
import { callOfTwo } from './callOfTwo';
import { callOnScreen } from './callOnScreen';
import { callsFromOutside } from './callsFromOutside';
import { callSignals } from './callSignals';
import { callStates } from './callStates';
import { callSwap } from './callSwap';
import { chatDuringCall } from './chatDuringCall';
import { conferenceRequests } from './conferenceRequests';
import { endOfCall } from './endOfCall';
import { hangingUp } from './hangingUp';
import { headsetRedial } from './headsetRedial';
import { callNotes } from './history/callNotes';
import { callRecords } from './history/callRecords';
import { historyEntries } from './history/historyEntries';
import { placingRecordings } from './history/placingRecordings';
import { savingRecordings } from './history/savingRecordings';
import { serverHistory } from './history/serverHistory';
import { staleRecordings } from './history/staleRecordings';
import { incomingCalls } from './incomingCalls';
import { callLinks } from './links/callLinks';
import { localMedia } from './localMedia';
import { mediaPermissions } from './mediaPermissions';
import { nativeCallFlags } from './nativeCallFlags';
import { ownNumber } from './ownNumber';
import { pstnGate } from './pstnGate';
import { pushAcceptGate } from './pushAcceptGate';
import { revival } from './revival';
import { screenRequests } from './screenRequests';
import { silencedCalls } from './silencedCalls';
import { socketCheck } from './socketCheck';
import { audioDevices } from './sound/audioDevices';
import { audioReactions } from './sound/audioReactions';
import { audioRoutes } from './sound/audioRoutes';
import { proximity } from './sound/proximity';
import { tones } from './sound/tones';
import { startingCalls } from './startingCalls';
import { unwantedCalls } from './unwantedCalls';

export const callOperations = [
  answering,
  audioDevices,
  audioReactions,
  audioRoutes,
  autoAnswer,
  autodialing,
  callControls,
  callEvents,
  callers,
  callLinks,
  callMedia,
  callNotes,
  callOfTwo,
  callOnScreen,
  callRecords,
  callSignals,
  callStates,
  callSwap,
  callsFromOutside,
  chatDuringCall,
  conferenceRequests,
  endOfCall,
  hangingUp,
  headsetRedial,
  historyEntries,
  incomingCalls,
  localMedia,
  mediaPermissions,
  nativeCallFlags,
  ownNumber,
  placingRecordings,
  proximity,
  pstnGate,
  pushAcceptGate,
  revival,
  savingRecordings,
  serverHistory,
  screenRequests,
  silencedCalls,
  socketCheck,
  staleRecordings,
  startingCalls,
  tones,
  unwantedCalls,
] as const;

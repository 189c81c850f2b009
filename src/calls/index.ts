import { answering } from './answering';
import { audioDevices } from './sound/audioDevices';
import { audioReactions } from './sound/audioReactions';
import { audioRoutes } from './sound/audioRoutes';
import { autoAnswer } from './autoAnswer';
import { autodialing } from './autodialing';
import { callControls } from './callControls';
import { callEvents } from './callEvents';
import { callers } from './callers';
import { callLinks } from './links/callLinks';
import { callMedia } from './callMedia';
import { callNotes } from './history/callNotes';
import { callOfTwo } from './callOfTwo';
import { callOnScreen } from './callOnScreen';
import { callRecords } from './history/callRecords';
import { callSignals } from './callSignals';
import { callStates } from './callStates';
import { callSwap } from './callSwap';
import { callsFromOutside } from './callsFromOutside';
import { chatDuringCall } from './chatDuringCall';
import { endOfCall } from './endOfCall';
import { conferenceRequests } from './conferenceRequests';
import { hangingUp } from './hangingUp';
import { headsetRedial } from './headsetRedial';
import { historyEntries } from './history/historyEntries';
import { incomingCalls } from './incomingCalls';
import { localMedia } from './localMedia';
import { mediaPermissions } from './mediaPermissions';
import { nativeCallFlags } from './nativeCallFlags';
import { ownNumber } from './ownNumber';
import { placingRecordings } from './history/placingRecordings';
import { proximity } from './sound/proximity';
import { pstnGate } from './pstnGate';
import { pushAcceptGate } from './pushAcceptGate';
import { revival } from './revival';
import { savingRecordings } from './history/savingRecordings';
import { serverHistory } from './history/serverHistory';
import { screenRequests } from './screenRequests';
import { silencedCalls } from './silencedCalls';
import { socketCheck } from './socketCheck';
import { staleRecordings } from './history/staleRecordings';
import { startingCalls } from './startingCalls';
import { tones } from './sound/tones';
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

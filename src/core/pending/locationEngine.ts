import type { LocationSharingManager } from '../../location/LocationSharingManager';
import type { LocationSimulator } from '../../location/LocationSimulator';
import { answers, resolves, standIns } from './standIn';

type Engine = LocationSharingManager;

export const pendingLocationEngine: Engine = {
  pendingMeetingRequests: new Map(),
  pendingLocationRequests: new Map(),
  ...standIns({
    showShareLocationModal: answers<Engine['showShareLocationModal']>(),
    hideShareLocationModal: answers<Engine['hideShareLocationModal']>(),
    onShareLocationConfirmed: resolves<Engine['onShareLocationConfirmed']>(),
    _fetchPreviewLocation: answers<Engine['_fetchPreviewLocation']>(),
    _suppressShareLocationDisclaimer: resolves<Engine['_suppressShareLocationDisclaimer']>(),
    getLocationPermissionStatus: resolves<Engine['getLocationPermissionStatus']>('undetermined'),
    getStartableLiveTypes: answers<Engine['getStartableLiveTypes']>({ meet: false, share: false }),
    requestPeerLocation: answers<Engine['requestPeerLocation']>(),
    stopLocationSharing: answers<Engine['stopLocationSharing']>(),
    pauseLocationSharing: answers<Engine['pauseLocationSharing']>(false),
    resumeLocationSharing: answers<Engine['resumeLocationSharing']>(false),
    getLocationShareState: answers<Engine['getLocationShareState']>('stopped'),
    hasStoppableSessionForBubble: answers<Engine['hasStoppableSessionForBubble']>(false),
    getActiveSharesRowsForModal: answers<Engine['getActiveSharesRowsForModal']>([]),
    _dumpActiveShareSessions: answers<Engine['_dumpActiveShareSessions']>(),
    isMeetingRequestAcceptable: answers<Engine['isMeetingRequestAcceptable']>(false),
    isRequestHandled: answers<Engine['isRequestHandled']>(false),
    stopAllSharesForLogout: resolves<Engine['stopAllSharesForLogout']>(),
  }),
};

type Simulator = LocationSimulator;

export const pendingSimulator: Simulator = standIns({
  start: answers<Simulator['start']>(),
  startUntilReturn: answers<Simulator['startUntilReturn']>(),
  startRandomWalk: answers<Simulator['startRandomWalk']>(),
  stop: answers<Simulator['stop']>(),
  stopAll: answers<Simulator['stopAll']>(),
  isSimulating: answers<Simulator['isSimulating']>(false),
});

import { connectionWatch } from './connectionWatch';
import { locationRequests } from './locationRequests';
import { locationServices } from './locationServices';
import { meetingEnds } from './meetingEnd';
import { meetingRequests } from './meetingRequests';
import { ownCopies } from './ownCopies';
import { receivingPositions } from './receivePosition';
import { requestDialogs } from './requestDialogs';
import { requestMessages } from './requestMessages';
import { sendingPositions } from './sendPosition';
import { storingPositions } from './storePosition';
import { trackEnds } from './trackEnd';
import { tracks } from './tracks';

export const locationOperations = [
  connectionWatch,
  locationRequests,
  locationServices,
  meetingEnds,
  meetingRequests,
  ownCopies,
  receivingPositions,
  requestDialogs,
  requestMessages,
  sendingPositions,
  storingPositions,
  trackEnds,
  tracks,
] as const;

import { accountStatus } from './accountStatus';
import { chatSelection } from '../messaging/chatSelection';
import { databaseOperations } from './database';
import { deepLinks } from './deepLinks';
import { foreground } from './foreground';
import { launch } from './launch';
import { listening } from './listening';
import { navigation } from './navigation';
import { chatOpened } from '../messaging/chatOpened';
import { stateReactions } from './reactions';
import { routeChanges } from './routeChanges';
import { callRoute } from '../screens/call/route';
import { conferenceRoute } from '../screens/conference/route';
import { previewRoute } from '../screens/call/previewRoute';
import { loginRoute } from '../accounts/signingIn/route';
import { homeSwitches } from '../messaging/chatSwitches';
import { homeProperties } from '../screens/home/route';
import { barProperties } from '../screens/bar/route';
import { readyRoute } from '../screens/home/readyRoute';
import { locationDialogs } from '../screens/location/route';
import { requestDialogs } from '../screens/home/requestDialogs';
import { rootDrawing } from './frame/renderRoot';
import { loadingTexts } from './frame/loadingText';
import { runtime } from './runtime';
import { screen } from './screen';
import { startup } from './startup';
import { teardown } from './teardown';

export const coreOperations = [
  accountStatus,
  barProperties,
  callRoute,
  chatSelection,
  conferenceRoute,
  previewRoute,
  ...databaseOperations,
  deepLinks,
  foreground,
  homeProperties,
  homeSwitches,
  launch,
  listening,
  loadingTexts,
  loginRoute,
  navigation,
  chatOpened,
  readyRoute,
  locationDialogs,
  requestDialogs,
  rootDrawing,
  routeChanges,
  runtime,
  screen,
  startup,
  stateReactions,
  teardown,
] as const;

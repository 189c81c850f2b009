import { accountStatus } from './accountStatus';
import { chatSelection } from './chatSelection';
import { databaseOperations } from './database';
import { deepLinks } from './deepLinks';
import { foreground } from './foreground';
import { launch } from './launch';
import { listening } from './listening';
import { navigation } from './navigation';
import { chatOpened } from './chatOpened';
import { stateReactions } from './reactions';
import { routeChanges } from './routeChanges';
import { callRoute } from './routes/callRoute';
import { conferenceRoute } from './routes/conferenceRoute';
import { previewRoute } from './routes/previewRoute';
import { loginRoute } from './routes/loginRoute';
import { homeSwitches } from './routes/homeSwitches';
import { homeProperties } from './routes/readyBoxProps';
import { barProperties } from './routes/navigationBarProps';
import { readyRoute } from './routes/readyRoute';
import { locationDialogs } from './routes/locationDialogs';
import { requestDialogs } from './routes/requestDialogs';
import { rootDrawing } from './routes/renderRoot';
import { loadingTexts } from './routes/loadingText';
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

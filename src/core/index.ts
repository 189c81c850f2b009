import { loginRoute } from '../accounts/signingIn/route';
import { barRoute } from '../screens/bar/route';
import { callRoute, previewRoute } from '../screens/call/route';
import { conferenceRoute } from '../screens/conference/route';
import { homeRoute } from '../screens/home/route';
import { locationDialogs } from '../screens/location/route';
import { databaseOperations } from './database';
import { deepLinks } from './deepLinks';
import { foreground } from './foreground';
import { loadingTexts } from './frame/loadingText';
import { rootDrawing } from './frame/renderRoot';
import { launch } from './launch';
import { listening } from './listening';
import { navigation } from './navigation';
import { stateReactions } from './reactions';
import { routeChanges } from './routeChanges';
import { runtime } from './runtime';
import { screen } from './screen';
import { startup } from './startup';
import { teardown } from './teardown';

export const coreOperations = [
  barRoute,
  callRoute,
  conferenceRoute,
  ...databaseOperations,
  deepLinks,
  foreground,
  homeRoute,
  launch,
  listening,
  loadingTexts,
  locationDialogs,
  loginRoute,
  navigation,
  previewRoute,
  rootDrawing,
  routeChanges,
  runtime,
  screen,
  startup,
  stateReactions,
  teardown,
] as const;

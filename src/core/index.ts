import { accountStatus } from './accountStatus';
import { chatSelection } from './chatSelection';
import { databaseOperations } from './database';
import { deepLinks } from './deepLinks';
import { endOfCall } from './endOfCall';
import { foreground } from './foreground';
import { navigation } from './navigation';
import { routeChanges } from './routeChanges';
import { loadingTexts } from './routes/loadingText';
import { runtime } from './runtime';
import { screen } from './screen';
import { startup } from './startup';

export const coreOperations = [
  accountStatus,
  chatSelection,
  ...databaseOperations,
  deepLinks,
  endOfCall,
  foreground,
  loadingTexts,
  navigation,
  routeChanges,
  runtime,
  screen,
  startup,
] as const;

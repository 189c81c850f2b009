import { accountDialogs } from './accountDialogs';
import { accountRow } from './accountRow';
import { accountDeletionRequest } from './deletion/accountDeletionRequest';
import { deletion } from './deletion/deletion';
import { loggingOut } from './logout';
import { networkWatch } from './networkWatch';
import { passwordChange } from './passwordChange';
import { serverAccount } from './serverAccount';
import { privacySwitches } from './settings/privacySwitches';
import { reconciliation } from './settings/reconciliation';
import { serverSettings } from './settings/serverSettings';
import { settingEffects } from './settings/settingEffects';
import { settings } from './settings/settings';
import { configuration } from './signingIn/configuration';
import { connecting } from './signingIn/connecting';
import { discovery } from './signingIn/discovery';
import { knownConfigurations } from './signingIn/knownConfigurations';
import { afterRegistration } from './signingIn/registered';
import { registration } from './signingIn/registration';
import { registrationFailures } from './signingIn/registrationFailures';
import { signingIn } from './signingIn/signingIn';
import { testConnection } from './signingIn/testConnection';
import { storedAccounts } from './storedAccounts';
import { switching } from './switching';

export const accountOperations = [
  accountDialogs,
  accountDeletionRequest,
  accountRow,
  afterRegistration,
  configuration,
  connecting,
  deletion,
  discovery,
  knownConfigurations,
  loggingOut,
  networkWatch,
  passwordChange,
  privacySwitches,
  reconciliation,
  registration,
  registrationFailures,
  serverAccount,
  serverSettings,
  settingEffects,
  settings,
  signingIn,
  storedAccounts,
  switching,
  testConnection,
] as const;

import { accountDeletionRequest } from './deletion/accountDeletionRequest';
import { accountRow } from './accountRow';
import { configuration } from './signingIn/configuration';
import { connecting } from './signingIn/connecting';
import { deletion } from './deletion/deletion';
import { discovery } from './signingIn/discovery';
import { knownConfigurations } from './signingIn/knownConfigurations';
import { loggingOut } from './logout';
import { networkWatch } from './networkWatch';
import { passwordChange } from './passwordChange';
import { privacySwitches } from './settings/privacySwitches';
import { reconciliation } from './settings/reconciliation';
import { afterRegistration } from './signingIn/registered';
import { registration } from './signingIn/registration';
import { registrationFailures } from './signingIn/registrationFailures';
import { serverAccount } from './serverAccount';
import { serverSettings } from './settings/serverSettings';
import { settingEffects } from './settings/settingEffects';
import { settings } from './settings/settings';
import { signingIn } from './signingIn/signingIn';
import { storedAccounts } from './storedAccounts';
import { switching } from './switching';
import { testConnection } from './signingIn/testConnection';

export const accountOperations = [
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

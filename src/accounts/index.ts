import { accountDeletionRequest } from './accountDeletionRequest';
import { accountRow } from './accountRow';
import { configuration } from './configuration';
import { connecting } from './connecting';
import { deletion } from './deletion';
import { discovery } from './discovery';
import { knownConfigurations } from './knownConfigurations';
import { loggingOut } from './logout';
import { networkWatch } from './networkWatch';
import { passwordChange } from './passwordChange';
import { privacySwitches } from './privacySwitches';
import { reconciliation } from './reconciliation';
import { afterRegistration } from './registered';
import { registration } from './registration';
import { registrationFailures } from './registrationFailures';
import { serverAccount } from './serverAccount';
import { serverSettings } from './serverSettings';
import { settingEffects } from './settingEffects';
import { settings } from './settings';
import { signingIn } from './signingIn';
import { storedAccounts } from './storedAccounts';
import { switching } from './switching';
import { testConnection } from './testConnection';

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

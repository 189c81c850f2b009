import { accountsFields } from '../accounts/fields';
import { addressBookFields } from '../addressbook/fields';
import { callsFields, callsOfAccount } from '../calls/fields';
import { conferenceFields } from '../conference/fields';
import { contactsFields } from '../contacts/fields';
import { keysFields } from '../keys/fields';
import { messagingFields } from '../messaging/fields';
import { pushFields } from '../push/fields';
import { syncFields } from '../sync/fields';
import { transferFields } from '../transfer/fields';
import { coreFields } from './coreFields';

/** Everything that the root remembers beside its state, with its first values. */
export const firstFields = () => ({
  ...coreFields(),
  ...accountsFields(),
  ...addressBookFields(),
  ...callsFields(),
  ...callsOfAccount(),
  ...conferenceFields(),
  ...contactsFields(),
  ...keysFields(),
  ...messagingFields(),
  ...pushFields(),
  ...syncFields(),
  ...transferFields(),
});
export type RootFields = ReturnType<typeof firstFields>;

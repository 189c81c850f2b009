import { accountsFields, accountsOfAccount } from '../accounts/fields';
import { addressBookFields, addressBookOfAccount } from '../addressbook/fields';
import { callsFields, callsOfAccount } from '../calls/fields';
import { conferenceOfAccount } from '../conference/fields';
import { contactsFields, contactsOfAccount } from '../contacts/fields';
import { exportOfAccount } from '../export/fields';
import { keysFields, keysOfAccount } from '../keys/fields';
import { locationOfAccount } from '../location/fields';
import { mediaSecurityOfAccount } from '../media_security/fields';
import { messagingFields, messagingOfAccount } from '../messaging/fields';
import { pushFields, pushOfAccount } from '../push/fields';
import { syncFields, syncOfAccount } from '../sync/fields';
import { transferFields, transferOfAccount } from '../transfer/fields';
import { coreFields, coreOfAccount } from './coreFields';

/** Everything that the root remembers beside its state, with its first values: what belongs to the phone, */
export const fieldsOfPhone = () => ({
  ...coreFields(),
  ...accountsFields(),
  ...addressBookFields(),
  ...callsFields(),
  ...contactsFields(),
  ...keysFields(),
  ...messagingFields(),
  ...pushFields(),
  ...syncFields(),
  ...transferFields(),
});

/** and what begins anew with each account. */
export const fieldsOfAccount = () => ({
  ...coreOfAccount(),
  ...accountsOfAccount(),
  ...addressBookOfAccount(),
  ...callsOfAccount(),
  ...conferenceOfAccount(),
  ...contactsOfAccount(),
  ...exportOfAccount(),
  ...keysOfAccount(),
  ...locationOfAccount(),
  ...mediaSecurityOfAccount(),
  ...messagingOfAccount(),
  ...pushOfAccount(),
  ...syncOfAccount(),
  ...transferOfAccount(),
});

export type RootFields = ReturnType<typeof fieldsOfPhone> & ReturnType<typeof fieldsOfAccount>;

import { pendingAddressBook } from './addressBook';
import { pendingCallScreens } from './callScreens';
import { pendingCalls } from './calls';

/** What is called already, but whose folder is still to come. The list only shrinks. */
export const pendingOperations = [pendingAddressBook, pendingCallScreens, pendingCalls] as const;

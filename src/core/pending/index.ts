import { pendingAddressBook } from './addressBook';
import { pendingCallScreens } from './callScreens';
import { pendingCalls } from './calls';
import { pendingDiagnostics } from './diagnostics';
import { pendingLocation } from './location';
import { pendingPush } from './push';
import { pendingSync } from './sync';

/** What is called already, but whose folder is still to come. The list only shrinks. */
export const pendingOperations = [
  pendingAddressBook,
  pendingCallScreens,
  pendingCalls,
  pendingDiagnostics,
  pendingLocation,
  pendingPush,
  pendingSync,
] as const;

import { pendingCallScreens } from './callScreens';

/** What is called already, but whose folder is still to come. The list only shrinks. */

export const pendingOperations = [pendingCallScreens] as const;

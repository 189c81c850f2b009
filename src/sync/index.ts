import { shownMessages } from './shownMessages';

export const syncOperations = [shownMessages] as const;

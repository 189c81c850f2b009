/** What the user reads when the phone has no room for something. */
export const NOT_ENOUGH_SPACE = 'Not enough free space';

/** Whether that is why nothing was written: as the phone says it of its database and its files. */
export const isNoSpace = (error: unknown): boolean => (error as Error).message.includes('No space left');

/** As the app knows it from every phone. */
export const NO_SPACE = 'No space left';

/** As browsers call it when a page has used up its share of the disk. */
export const isNoSpace = (error: unknown): boolean => (error as Error).name === 'QuotaExceededError';

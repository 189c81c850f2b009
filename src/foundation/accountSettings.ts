/** One account's settings, by section and key. */
export type AccountSettings = Record<string, Record<string, unknown>>;

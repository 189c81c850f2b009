/** Readers for what comes from outside, and for what an older version may have stored: a value of another kind is missing. */
export type Given = Record<string, unknown>;
/** The fields are known by name, and nothing is known of their values. */
export type Unread<Record> = { [Field in keyof Record]?: unknown };

export const isRecord = (value: unknown): value is Given =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const recordOf = (value: unknown): Given => (isRecord(value) ? value : {});
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
/** An empty text says nothing either. */
export const textOf = (value: unknown): string | null => (typeof value === 'string' && value ? value : null);
/** Some write ids and names as numbers. */
export const writtenText = (value: unknown): string =>
  ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : '';
export const textOrEmpty = (value: unknown): string => (typeof value === 'string' ? value : '');

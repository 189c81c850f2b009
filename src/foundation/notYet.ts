/** What nobody has said yet: neither "no" nor "none". The type checker lets nobody take it for either. */
export const NOT_YET: unique symbol = Symbol.for('not yet');
export type NotYet = typeof NOT_YET;

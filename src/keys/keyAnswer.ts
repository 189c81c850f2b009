/** Nobody has said yet whether there is a key. */
export const NOT_YET: unique symbol = Symbol.for('not known yet');

/** Null: there is none. The type checker lets nobody take "not yet" for that, or for a key. */
export type KeyAnswer = string | null | typeof NOT_YET;

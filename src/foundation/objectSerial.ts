const serials = new WeakMap<object, number>();
let last = 0;

/** Tells objects apart in the log: 1, 2, 3 in the order in which they were first asked about; null for no object. */
export function objectSerial(thing: object | null | undefined): number | null {
  if (!thing) return null;
  const serial = serials.get(thing) ?? ++last;
  serials.set(thing, serial);
  return serial;
}

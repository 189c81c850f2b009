export type Groups = readonly object[];
type Class = { prototype: object };

/** All operations of a list of groups, as one type. */
export type Together<List extends Groups> = (
  List[number] extends infer Group
    ? Group extends unknown
      ? (group: Group) => void
      : never
    : never
) extends (group: infer All) => void
  ? All
  : never;

/** Names that two groups define. Not recursive on purpose: with 60 groups TypeScript gives up on a recursive type. */
export type Twice<List extends Groups> = {
  [Here in keyof List]: keyof List[Here] &
    { [There in keyof List]: There extends Here ? never : keyof List[There] }[number];
}[number];
export type None<Name extends never> = Name;

/** Puts operations on a class. A name that it has already, even from React, is a mistake and not an override. */
export function addOperations(to: Class, groups: Groups): void {
  for (const group of groups) {
    for (const [name, operation] of Object.entries(Object.getOwnPropertyDescriptors(group))) {
      if (name in to.prototype) throw new Error(`Two operations are called "${name}"`);
      // Whole descriptors, so that a group may also hold values that are computed at every read.
      Object.defineProperty(to.prototype, name, { ...operation, enumerable: false });
    }
  }
}

/** Screens get operations as properties, so every method, inherited ones too, keeps its `this`. */
export function bindMethods(instance: object, upTo: Class): void {
  for (let level = Object.getPrototypeOf(instance); level !== upTo.prototype; level = Object.getPrototypeOf(level)) {
    for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(level))) {
      if (typeof value !== 'function' || name === 'constructor' || Object.hasOwn(instance, name)) continue;
      Object.defineProperty(instance, name, { value: value.bind(instance), configurable: true, writable: true });
    }
  }
}

/** Whoever reads or writes one of these fields does it where they lie. */
export function lendFields(to: object, from: Record<string, unknown>): void {
  for (const name of Object.keys(from)) {
    Object.defineProperty(to, name, {
      get: () => from[name],
      set(value) {
        from[name] = value;
      },
    });
  }
}

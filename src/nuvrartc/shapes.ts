/** Readers for outside input: each answers a typed value or throws `Malformed`. */
export type Shape<T> = (value: unknown, name: string) => T;
export type Shaped<S> = S extends Shape<infer T> ? T : never;

export class Malformed extends Error {}

type Fields = Record<string, Shape<unknown>>;
type OptionalKeys<F extends Fields> = { [K in keyof F]: undefined extends Shaped<F[K]> ? K : never }[keyof F];
type Flat<T> = { [K in keyof T]: T[K] };
export type RecordOf<F extends Fields> = Flat<
  { [K in Exclude<keyof F, OptionalKeys<F>>]: Shaped<F[K]> } & { [K in OptionalKeys<F>]?: Shaped<F[K]> }
>;

export const text: Shape<string> = (value, name) => {
  if (typeof value !== 'string') throw new Malformed(`${name} is no text`);
  return value;
};

export const id: Shape<string> = (value, name) => {
  const given = text(value, name);
  if (!given) throw new Malformed(`${name} is empty`);
  return given;
};

export const flag: Shape<boolean> = (value, name) => {
  if (typeof value !== 'boolean') throw new Malformed(`${name} is neither true nor false`);
  return value;
};

export const number: Shape<number> = (value, name) => {
  if (typeof value !== 'number') throw new Malformed(`${name} is no number`);
  return value;
};

/** A moment as ISO text, whatever date text came in. */
export const time: Shape<string> = (value, name) => {
  const moment = new Date(text(value, name));
  if (Number.isNaN(moment.getTime())) throw new Malformed(`${name} is no time`);
  return moment.toISOString();
};

/** "user@domain" in lower case. */
export const address: Shape<string> = (value, name) => {
  const given = text(value, name);
  if (!/^[^\s@]+@[^\s@]+$/.test(given)) throw new Malformed(`${name} is no address`);
  return given.toLowerCase();
};

export function oneOf<const T extends string>(choices: readonly T[]): Shape<T> {
  return (value, name) => {
    const choice = choices.find((one) => one === value);
    if (choice === undefined) throw new Malformed(`${name} is none of ${choices.join(', ')}`);
    return choice;
  };
}

export function optional<T>(shape: Shape<T>): Shape<T | undefined> {
  return (value, name) => (value === undefined || value === null ? undefined : shape(value, name));
}

export function nullable<T>(shape: Shape<T>): Shape<T | null> {
  return (value, name) => (value === null ? null : shape(value, name));
}

export function list<T>(shape: Shape<T>): Shape<T[]> {
  return (value, name) => {
    if (!Array.isArray(value)) throw new Malformed(`${name} is no list`);
    return value.map((item, index) => shape(item, `${name}[${index}]`));
  };
}

/** Passes over what does not fit, so that one bad item can't hold up the rest for ever. */
export function wellFormed<T>(shape: Shape<T>): Shape<T[]> {
  return (value, name) =>
    list((item: unknown) => item)(value, name).flatMap((item) => {
      try {
        return [shape(item, name)];
      } catch (error) {
        if (error instanceof Malformed) return [];
        throw error;
      }
    });
}

/** Takes the named fields and drops whatever else came along. */
export function record<F extends Fields>(fields: F): Shape<RecordOf<F>> {
  return (value, name) => {
    if (typeof value !== 'object' || value === null) throw new Malformed(`${name} is no record`);
    const given = value as Record<string, unknown>;
    const taken: Record<string, unknown> = {};
    for (const [key, shape] of Object.entries(fields)) {
      const part = shape(Object.hasOwn(given, key) ? given[key] : undefined, key);
      if (part !== undefined) taken[key] = part;
    }
    return taken as RecordOf<F>;
  };
}

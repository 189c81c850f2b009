import { flag, list, Malformed, number, oneOf, optional, record, type Shape, text } from './shapes';
import type { ServerContact } from './types';

const json: Shape<Record<string, unknown>> = (value, name) => {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) throw new Malformed(`${name} is no record`);
  return value as Record<string, unknown>;
};

const entry = record({
  id: optional(text),
  uri: text,
  type: optional(text),
  default: optional(flag),
  attributes: optional(json),
});

const contact: Shape<ServerContact> = (value, name) => {
  const given = record({
    id: text,
    name: optional(text),
    default_uri: optional(entry),
    uris: optional(list(entry)),
    dialog: optional(json),
    presence: optional(json),
    attributes: optional(json),
  })(value, name);
  return { ...given, name: given.name ?? '', uris: given.uris ?? [], attributes: given.attributes ?? {} };
};

/** A group as it travels: its members by id, since whole contacts would make a large one too long for a frame. */
const group = (value: unknown, name: string): WireGroup => {
  const given = record({
    id: text,
    name: optional(text),
    attributes: optional(json),
    contacts: optional(list(text)),
  })(value, name);
  return { ...given, name: given.name ?? '', attributes: given.attributes ?? {}, contacts: given.contacts ?? [] };
};
export interface WireGroup {
  id: string;
  name: string;
  attributes: Record<string, unknown>;
  contacts: string[];
}

/** What can't be read keeps its id, or it would pass for deleted. */
function keepingIds<T extends { id: string }>(shape: Shape<T>, unreadable: (id: string) => T): Shape<T[]> {
  return (value, name) =>
    list((item: unknown) => item)(value, name).flatMap((item) => {
      try {
        return [shape(item, name)];
      } catch (error) {
        if (!(error instanceof Malformed)) throw error;
        const id = typeof item === 'object' && item !== null && 'id' in item ? item.id : null;
        return typeof id === 'string' ? [unreadable(id)] : [];
      }
    });
}

const removal = record({ type: oneOf(['contact', 'group']), id: text, name: text });

/** What has changed since a version, or everything. */
export const bookPage = record({
  contacts: keepingIds(contact, (id) => ({ id, name: '', uris: [], attributes: {} })),
  groups: keepingIds(group, (id) => ({ id, name: '', attributes: {}, contacts: [] })),
  policies: list((item: unknown) => item),
  removed: list(removal),
  version: number,
  /** The rest follows for whoever asks with this version. */
  more: flag,
});
export type BookPage = ReturnType<typeof bookPage>;

export { contact as bookContact, group as bookGroup };

import { flag, list, Malformed, number, oneOf, optional, record, type Shape, type Shaped, text } from './shapes';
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

/** What is told of a contact's picture; the picture itself is asked for apart. */
const bookAvatar = record({
  etag: text,
  size: optional(number),
  /** Milliseconds since 1970. */
  modified: optional(number),
  device_id: optional(text),
  content_type: optional(text),
});
export type BookAvatar = Shaped<typeof bookAvatar>;

/** A new picture in base64, or the wish that there is none. */
export const writtenPicture = record({
  data: optional(text),
  content_type: optional(text),
  remove: optional(flag),
  device_id: optional(text),
  device_name: optional(text),
});
export type WrittenPicture = Shaped<typeof writtenPicture>;

/** With a code the picture was removed, or refused. */
export const pictureOutcome = record({
  code: optional(number),
  error: optional(text),
  etag: optional(text),
  size: optional(number),
  modified: optional(number),
  /** Of the book since then. */
  version: optional(number),
});
export type PictureOutcome = Shaped<typeof pictureOutcome>;

export const pictureOfContact = record({ id: text, avatar: bookAvatar, data: text });
export type PictureOfContact = Shaped<typeof pictureOfContact>;

/** A description that can't be read is none; the contact stays. */
const readableAvatar: Shape<BookAvatar | undefined> = (value, name) => {
  try {
    return optional(bookAvatar)(value, name);
  } catch {
    return undefined;
  }
};

const contact: Shape<ServerContact> = (value, name) => {
  const given = record({
    id: text,
    name: optional(text),
    default_uri: optional(entry),
    uris: optional(list(entry)),
    dialog: optional(json),
    presence: optional(json),
    attributes: optional(json),
    avatar: readableAvatar,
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

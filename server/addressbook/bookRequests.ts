import type { BookPage } from '../../src/nuvrartc/wire';
import { noAnswer, Refused, type Requests } from '../connections/requests';
import type { BookRequest } from '../controls/ServerControls';
import type { Disturbances } from '../controls/Disturbances';
import type { AddressBooks } from './AddressBooks';
import type { Pictures } from './Pictures';

/** No version that a book has ever had. */
const OF_ANOTHER_BOOK = 0;

export function bookRequests(
  books: AddressBooks,
  pictures: Pictures,
  disturbances: Disturbances,
): Pick<Requests, BookRequest> {
  const requests: Pick<Requests, BookRequest> = {
    'addressbook-fetch': ({ account, since }) => books.fetch(account, since),
    'addressbook-add-contact': ({ account, contact, since }, { id: device }) => {
      books.write({ account, device }, 'contact', contact, since);
      return {};
    },
    'addressbook-update-contact': ({ account, avatar, contact, id, since }, { id: device }, afterwards) => {
      if (contact) books.update({ account, device }, 'contact', contact, since);
      if (!avatar) return {};
      const code = disturbances.pictureCode(account) ?? (books.has(account, id) ? null : 404);
      return { avatar: code ? { code } : pictures.write(account, id, avatar, afterwards) };
    },
    'addressbook-fetch-pictures': ({ account, ids }) => ({ pictures: pictures.fetch(account, ids) }),
    'addressbook-delete-contact': ({ account, id }, { id: device }) => {
      books.remove({ account, device }, 'contact', id);
      return {};
    },
    'addressbook-add-group': ({ account, group, since }, { id: device }) => {
      books.write({ account, device }, 'group', group, since);
      return {};
    },
    'addressbook-update-group': ({ account, group, since }, { id: device }) => {
      books.update({ account, device }, 'group', group, since);
      return {};
    },
    'addressbook-delete-group': ({ account, id, since }, { id: device }) => {
      books.remove({ account, device }, 'group', id, since);
      return {};
    },
  };

  /** As tests have asked for it. */
  const disturbed = <Kind extends BookRequest>(kind: Kind): Requests[Kind] =>
    ((given: { account: string; since?: number | null }, ...others: unknown[]) => {
      const wish = disturbances.book(given.account, kind, given.since ?? null);
      if (!wish) return (requests[kind] as (...values: unknown[]) => unknown)(given, ...others);
      if (wish === 'no answer') return noAnswer;
      if (wish !== 'empty' && wish !== 'groups only') throw new Refused(wish);
      const page: BookPage = {
        contacts: [],
        groups: [],
        policies: [],
        removed: [],
        version: OF_ANOTHER_BOOK,
        more: false,
      };
      return wish === 'empty' ? page : { ...page, groups: books.fetch(given.account, null).groups };
    }) as Requests[Kind];

  const kinds = Object.keys(requests) as BookRequest[];
  return Object.fromEntries(kinds.map((kind) => [kind, disturbed(kind)])) as Pick<Requests, BookRequest>;
}

/** For a server that leaves contacts on the phones. */
export function noBook(): Pick<Requests, BookRequest> {
  const refuse = (): never => {
    throw new Refused('501 This server keeps no address book');
  };
  return {
    'addressbook-fetch': refuse,
    'addressbook-fetch-pictures': refuse,
    'addressbook-add-contact': refuse,
    'addressbook-update-contact': refuse,
    'addressbook-delete-contact': refuse,
    'addressbook-add-group': refuse,
    'addressbook-update-group': refuse,
    'addressbook-delete-group': refuse,
  };
}

import type { ServerContact } from '../../src/nuvrartc/types';
import type { Town } from './openTown';
import { addressOf, type Name, PASSWORD } from './people';

type Person = Partial<ServerContact> & { id: string };

/** Somebody in an address book as another maker's client leaves them. */
export const person = (id: string, name: string, ...addresses: string[]): Person => ({
  id,
  name,
  uris: addresses.map((uri) => ({ uri })),
});

/** What the server has of the account before the app comes. */
export const seedBook = (
  { server }: Town,
  owner: Name,
  contacts: Person[],
  groups: Record<string, string[]> = {},
): Promise<void> =>
  server.controls.seedAccount({
    address: addressOf(owner),
    password: PASSWORD,
    book: {
      contacts,
      groups: Object.entries(groups).map(([name, members]) => ({ id: name, name, contacts: members })),
    },
  });

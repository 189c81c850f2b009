import type { LocalServer } from '../../server';
import { type Name, PASSWORD } from '../kit/people';
import { serverWithPeople } from '../kit/serverWithPeople';
import { isAtHome, signIn } from './atThePhone';
import { openPhone, type OpenOptions, type PhoneInBrowser } from './openPhone';

export interface BrowserTown {
  readonly server: LocalServer;
  /** With the app open, in a window that shows nothing else. Another name is another phone. */
  newPhone(name: string, options?: OpenOptions): Promise<PhoneInBrowser>;
  /** A new phone of theirs, which gets their keys from the server. */
  signIn(name: Name): Promise<PhoneInBrowser>;
}

interface TownOptions {
  withoutKeys?: Name[];
  /** The server keeps contacts too. */
  addressBook?: boolean;
}

/** The people of the kit with the phones of a real browser. Who is without keys gets them on the first phone. */
export async function openTown({ addressBook, withoutKeys = [] }: TownOptions = {}): Promise<BrowserTown> {
  const server = await serverWithPeople(withoutKeys, addressBook);
  async function newPhone(name: string, options: OpenOptions = {}): Promise<PhoneInBrowser> {
    const phone = await openPhone(name, { server, width: 390, height: 844, ...options });
    // Else phone and app ask for all this, over whatever the test touches.
    await phone.controls.setPermission('contacts', 'blocked');
    await phone.controls.setPermission('notifications', 'granted');
    await phone.controls.setDoNotDisturb({ isAppTrusted: true });
    return phone;
  }
  return {
    server,
    newPhone,
    async signIn(name) {
      const phone = await newPhone(name);
      await signIn(phone.app, name, PASSWORD);
      await isAtHome(phone.app, name);
      return phone;
    },
  };
}

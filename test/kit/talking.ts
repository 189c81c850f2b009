import { expect } from 'vitest';
import type { Contact } from '../../src/contacts/contact';
import type { ChatMessage } from '../../src/foundation/chatMessage';
import type { Handset } from './Handset';
import { addressOf, keysOf, type Name } from './people';

/** Somebody among the contacts, with their key: what is written to them leaves sealed. */
export async function befriend({ nuvra }: Handset, name: Name): Promise<Contact> {
  const contact = nuvra.newContact(addressOf(name), name) as Contact;
  contact.publicKey = keysOf(name).public;
  await nuvra.saveNuvraContact(contact.uri, contact, 'addContact');
  await expect.poll(() => nuvra.lookupContact(contact.uri)?.publicKey).toBeTruthy();
  return contact;
}

let latest = 0;

/** A fast computer lets two people write in one millisecond, and then nobody can tell whose text came first. */
function momentOfItsOwn(): Date {
  const now = Date.now();
  latest = now <= latest && latest - now < 100 ? latest + 1 : now;
  return new Date(latest);
}

export const written = (text: string, id: string = crypto.randomUUID()): ChatMessage => ({
  _id: id,
  key: id,
  text,
  createdAt: momentOfItsOwn(),
  direction: 'outgoing',
  contentType: 'text/plain',
  metadata: {},
  user: {},
});

export const say = ({ nuvra }: Pick<Handset, 'nuvra'>, address: string, text: string, id?: string): Promise<boolean> =>
  nuvra.sendMessage(address, written(text, id));

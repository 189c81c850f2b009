import { expect } from 'vitest';
import type { Contact } from '../../src/contacts/contact';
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

export function say(
  { nuvra }: Pick<Handset, 'nuvra'>,
  address: string,
  text: string,
  id: string = crypto.randomUUID(),
): Promise<boolean> {
  return nuvra.sendMessage(address, {
    _id: id,
    key: id,
    text,
    createdAt: new Date(),
    direction: 'outgoing',
    contentType: 'text/plain',
    metadata: {},
    user: {},
  });
}

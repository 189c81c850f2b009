import { expect } from 'vitest';
import type { Contact } from '../../src/contacts/contact';
import type { ContactForm } from '../../src/contacts/contactForm';
import { localContactUris } from '../../src/foundation/uriRules';
import type { Handset } from './Handset';
import type { Town } from './openTown';

const WAIT = { interval: 5 };

/** The phone has applied what it knows of the server's address book, and the server has what was changed here. */
export async function settled({ nuvra }: Handset): Promise<void> {
  await expect
    .poll(() => {
      const { _abImportDoneForAccount, _abIsRunPlanned, _abMigratedAccounts, _abQueue, _abReconcileRunning } = nuvra;
      const { accountId } = nuvra.state;
      const isDone = _abImportDoneForAccount === accountId && _abMigratedAccounts.has(accountId);
      return isDone && !_abIsRunPlanned && !_abReconcileRunning && _abQueue.size === 0;
    }, WAIT)
    .toBe(true);
}

/** Takes over what other devices have changed, without waiting for their notice. */
export async function follow(handset: Handset): Promise<void> {
  await settled(handset);
  await new Promise((done) => handset.nuvra._serverBook()!.refresh(done));
  await settled(handset);
}

/** The network is there again, and what was changed without it goes at once: else it would wait for its next try. */
export async function returns(handset: Handset): Promise<void> {
  handset.regainNetwork();
  await expect.poll(() => handset.nuvra._abWritesReady(), WAIT).toBe(true);
  await handset.nuvra._abFlushPendingPut();
  await follow(handset);
}

/** A phone and a tablet of the same person, in step. */
export async function twoDevices(town: Town): Promise<[phone: Handset, tablet: Handset]> {
  const phone = await town.signIn('alice');
  await settled(phone);
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  await settled(tablet);
  return [phone, tablet];
}

/** As in the contact's form. Completes when the phone has stored it. */
export async function edit(handset: Handset, address: string, form: Partial<ContactForm>): Promise<Contact> {
  const { nuvra } = handset;
  const known = nuvra.lookupContact(address);
  await nuvra.saveContactByUser({ uri: address, ...form }, known);
  return nuvra.lookupContact(form.uri ?? address)!;
}

/** As in the contact's menu. */
export async function toggleStar({ nuvra }: Handset, address: string): Promise<void> {
  nuvra.toggleFavorite(nuvra.lookupContact(address)!);
  await nuvra._yieldToEventLoop(); // the save begins
  await nuvra._contactTurns.settled();
}

export const people = ({ nuvra }: Handset): string[] =>
  nuvra.state.allContacts
    .filter(
      ({ deletedTimestamp, uri }) => !deletedTimestamp && uri !== nuvra.state.accountId && !uri.startsWith('echo@'),
    )
    .map(({ name, uri, uris }) => `${name}: ${localContactUris({ uri, uris }).join(' ')}`)
    .toSorted();

/** Groups and marks of somebody, but for what the phone derives by itself. */
export const tagsOf = ({ nuvra }: Handset, address: string): string[] =>
  (nuvra.lookupContact(address)?.tags ?? []).filter((tag) => !['messages', 'calls', 'tel'].includes(tag)).toSorted();

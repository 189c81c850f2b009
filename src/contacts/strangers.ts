import type { Contact } from './contact';
import { isReplicated, type SaveReason } from './saveReasons';

/** Beside these, whatever the user's other devices hear of was the user's wish. */
const written: ReadonlySet<SaveReason> = new Set(['outgoingMessage', 'outgoingMessage:autoCreate', 'saveOutgoingChat']);

/** Somebody who came by themselves has a chat, and may be nobody from whom the user wants a call. */
export const asStranger = (contact: Contact): Contact =>
  Object.assign(contact, { localProperties: { ...contact.localProperties, isStranger: true } });

/** Null for whom the user hasn't saved, called or written to yet, and for who is no stranger anyway. */
export function asAcquaintance(
  { direction, localProperties, remote_id }: Pick<Contact, 'direction' | 'localProperties' | 'remote_id'>,
  reason: SaveReason,
): Pick<Contact, 'localProperties'> | null {
  const { isStranger, ...others } = localProperties ?? {};
  const isChosen = direction === 'outgoing' || Boolean(remote_id) || isReplicated(reason) || written.has(reason);
  return isStranger && isChosen ? { localProperties: others } : null;
}

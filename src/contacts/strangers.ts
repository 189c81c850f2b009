import type { Contact } from './contact';
import { isReplicated, isSynchronisation, type SaveReason } from './saveReasons';

/** By these the user shows whom they know. The numbers for trying things out are their server's. */
const chosenBy: ReadonlySet<SaveReason> = new Set([
  'addContact',
  'conference invite',
  'editContact',
  'init uri',
  'outgoingMessage',
  'outgoingMessage:autoCreate',
  'saveConference',
  'saveOutgoingChat',
  'toggleAutoAnswer',
  'toggleCaregiver',
  'toggleFavorite',
]);

/**
 * Every new record is a stranger's until the user saves, calls, invites or writes to them: whoever came by themselves has a
 * chat, and may be nobody from whom the user wants a call. Null for who is no stranger, or stays one.
 */
export function asAcquaintance(
  { direction, localProperties }: Pick<Contact, 'direction' | 'localProperties'>,
  reason: SaveReason,
): Pick<Contact, 'localProperties'> | null {
  const { isStranger, ...others } = localProperties ?? {};
  return isStranger && (direction === 'outgoing' || chosenBy.has(reason)) ? { localProperties: others } : null;
}

/** The user's other devices have to hear of the change. Where the server has a stranger, it must learn that they are none. */
export const isForAll = ({ remote_id }: Pick<Contact, 'remote_id'>, reason: SaveReason, isKnownNow: boolean): boolean =>
  isReplicated(reason) || (isKnownNow && Boolean(remote_id) && !isSynchronisation(reason));

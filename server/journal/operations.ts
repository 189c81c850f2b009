import { randomUUID } from 'node:crypto';
import type { WireMessage, WirePerson } from '../../src/nuvrartc/wire';
import type { Requests } from '../connections/requests';
import type { Device, Switchboard } from '../connections/Switchboard';
import type { StoredFiles } from '../files/StoredFiles';
import type { Messages } from '../messages/Messages';

type Operations = 'account-mark-conversation-read' | 'account-remove-conversation' | 'account-remove-message';

/**
 * What a user does to conversations reaches the user's other devices twice: as an event when they are connected, and as
 * an entry of the journal for their next synchronisation.
 */
export const operations = (
  messages: Messages,
  switchboard: Switchboard,
  files: Pick<StoredFiles, 'drop'>,
): Pick<Requests, Operations> => ({
  'account-mark-conversation-read': ({ account, contact }, device, afterwards) => {
    messages.fileFor(account, operation('conversation-read', personOf(device), account, { contact }));
    afterwards(() => switchboard.tell(account, 'read-conversation', { contact }, device));
    return {};
  },

  'account-remove-conversation': ({ account, contact, time }, device, afterwards) => {
    messages.dropConversation(account, contact, time);
    messages.fileFor(account, operation('conversation-remove', personOf(device), account, { contact }, time));
    afterwards(() => switchboard.tell(account, 'remove-conversation', { contact, time }, device));
    return {};
  },

  'account-remove-message': ({ account, message_id, receiver: peer }, device, afterwards) => {
    const sender = personOf(device);
    const own = messages.find(account, message_id);
    // Only who wrote a message can take it back from the other side too.
    const sides = [{ holder: account, contact: peer }];
    if (own?.receiver === peer && peer !== account) sides.push({ holder: peer, contact: account });
    // If it was one. What was sent to oneself may stand in the conversation with somebody else, as recordings do.
    if (own?.receiver === peer || own?.receiver === account) files.drop(account, message_id);

    for (const { holder, contact } of sides) {
      messages.drop(holder, message_id, contact, holder === account ? null : account);
      messages.fileFor(holder, operation('message-remove', sender, holder, { message_id, contact }));
    }
    afterwards(() => {
      for (const { holder } of sides) {
        switchboard.tell(holder, 'remove-message', { message_id, sender, receiver: peer }, device);
      }
    });
    return {};
  },
});

const personOf = (device: Device): WirePerson => ({ uri: device.account, display_name: device.displayName });

function operation(
  name: string,
  sender: WirePerson,
  receiver: string,
  content: object,
  timestamp = new Date().toISOString(),
): WireMessage {
  return {
    message_id: randomUUID(),
    content_type: `application/nuvra-${name}`,
    content: JSON.stringify(content),
    sender,
    receiver,
    timestamp,
    type: 'normal',
    disposition_notification: [],
  };
}

import { type Arguments, type WireMessage, writeEvent, type SentState } from '../../src/nuvrartc/wire';
import type { Accounts } from '../accounts/Accounts';
import { Refused, type Requests } from '../connections/requests';
import type { Device } from '../connections/Switchboard';
import type { Messages } from './Messages';
import type { Post } from './Post';

/** What one device asks of the server reaches the own others under the name that they follow. */
const relayedAs = new Map([['application/nuvra-api-files-purge', 'application/nuvra-files-purge']]);

export const sending = (
  accounts: Accounts,
  messages: Messages,
  post: Post,
): Pick<Requests, 'account-send-message'> => ({
  'account-send-message': (given, device, afterwards) => {
    // A client that got no answer sends again under the same id, until a state report ends that.
    const known = messages.find(device.account, given.message_id);
    if (known) {
      afterwards(() => reportState(device, known.id, known.state));
      return {};
    }

    if (!accounts.hasDomain(given.receiver)) throw new Refused('DNS lookup error');
    const message = messageOf(given, device);
    if (!accounts.find(given.receiver)) {
      messages.note(message, 'failed');
      afterwards(() => reportState(device, message.message_id, 'failed'));
      return {};
    }

    if (given.skip_journal) messages.note(message, 'accepted');
    else messages.file(message);
    if (message.content_type === 'text/pgp-public-key' && message.receiver === device.account) {
      accounts.change(device.account, 'public_key', message.content);
    }
    afterwards(() => {
      reportState(device, message.message_id, 'accepted');
      post.deliver(message, device);
    });
    return {};
  },
});

function messageOf(given: Arguments['account-send-message'], device: Device): WireMessage {
  const isToItself = given.receiver === device.account;
  return {
    message_id: given.message_id,
    content_type: (isToItself && relayedAs.get(given.content_type)) || given.content_type,
    content: given.content,
    sender: { uri: device.account, display_name: device.displayName },
    receiver: given.receiver,
    timestamp: given.timestamp,
    type: 'normal',
    disposition_notification: given.skip_disposition ? [] : ['positive-delivery', 'display'],
    metadata: given.metadata,
  };
}

function reportState(device: Device, message_id: string, state: SentState): void {
  // Messages fail here for one reason only.
  const why = state === 'failed' ? { code: 404, reason: '404 Not Found' } : {};
  device.line.send(writeEvent('message-state-changed', { account: device.account, message_id, state, ...why }));
}

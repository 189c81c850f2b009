import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { clockTime } from './clockTime';
import { jsonObject } from './locationEnvelope';
import { shortId } from './Meetings';
import type { LocationPayload } from './payload';

interface Arrival {
  viaPush?: boolean;
  /** Of the message that brought it. */
  messageId?: string;
}

/** Requests that come as messages of their own. This app sends none. */
export const requestMessages = operations({
  _handleNuvraRequest(sender: string, body: unknown, { messageId, viaPush = false }: Arrival = {}): void {
    const { expires, from, request_id, request_type: type } = jsonObject(body) ?? {};
    const id = messageId ?? request_id;
    const isOwn = this._isOwnAddress(sender) || (typeof from === 'string' && this._isOwnAddress(from));
    if (!sender || typeof id !== 'string' || isOwn) return;
    if (type !== 'location' && type !== 'meeting') return timestampedLog('[request] unknown:', type, 'from', sender);
    timestampedLog('[request] incoming', type, shortId(id), 'from', sender, viaPush ? '(push)' : '(live)');
    const payload = { messageId: id, expires, timestamp: new Date() } as LocationPayload;
    void takeRequest(this, sender, id, type, payload);
  },

  /** Moves who asked to the top of the list. */
  async _changeAsker(
    uri: string,
    reason: 'incomingRequest' | 'requestTimeout',
    change: (contact: Contact) => Partial<Contact>,
  ): Promise<void> {
    const changes = (contact: Contact): Partial<Contact> => ({
      ...change(contact),
      timestamp: new Date(),
      direction: 'incoming',
      lastCallDuration: undefined,
    });
    const known = this.lookupContact(uri);
    if (known) {
      await this.changeContact(known.id, changes, reason);
      return;
    }
    const stranger = this.newContact(uri);
    if (stranger) await this.saveNuvraContact(uri, { ...stranger, ...changes(stranger) }, reason);
  },
});

async function takeRequest(
  root: Nuvra,
  sender: string,
  id: string,
  type: 'location' | 'meeting',
  payload: LocationPayload,
): Promise<void> {
  const session = root._session;
  // Earlier, everybody is a stranger.
  if (!(await root.waitForContactsLoaded()) || !session.lasts) return;
  if (type === 'meeting') {
    root._noteIncomingMeetingRequest(sender, { ...payload, action: 'meeting_request', meeting_request: true });
    root._presentMeetingRequestForUri(sender);
  } else {
    await root._noteIncomingLocationRequest(sender, { ...payload, action: 'location_request' });
    root._presentLocationRequestModalForUri(sender);
    if (!root._locationRequestSenderIsKnown(sender)) return;
  }
  const name = root.lookupContact(sender)?.name || sender;
  const what = type === 'meeting' ? 'Meet-up' : 'Location';
  // By the same id as the note of an invitation: one is enough.
  const note = {
    id: `${id}:request`,
    metadata: type === 'meeting' ? { meetingSessionId: id, meetingNote: 'request' } : null,
  };
  await root.saveSystemMessage(sender, `${what} request by ${name} at ${clockTime()}`, 'incoming', note);
  await root._changeAsker(sender, 'incomingRequest', ({ tags }) => ({ tags: [...new Set([...tags, 'messages'])] }));
}

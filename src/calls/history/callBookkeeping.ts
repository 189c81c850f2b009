import type { Contact } from '../../contacts/contact';
import { withTag } from '../../contacts/contactTags';
import type { Nuvra } from '../../core/Nuvra';
import { timestampedLog } from '../../foundation/log';
import type { CallRecord } from './callRecord';

type Step = [name: string, keep: () => unknown];

/**
 * History, missed mark, note in the chat and the record for the user's other devices, in this order. One that fails
 * takes none of the others with it.
 */
export function keepRecordOfCall(root: Nuvra, record: CallRecord): void {
  const { call, callId, callUUID, direction, media, missedAs, note, seconds, startTime, uri } = record;
  const extras = root._callRecordLocalExtras(call);
  const duration = seconds ?? 0;
  const saveNote = (): Promise<boolean> =>
    root._saveCallNote({
      peer: uri,
      text: note,
      direction,
      callId,
      at: new Date(),
      metadata: extras && { cdr: extras },
    });
  const steps: Step[] = [
    ['history entry', () => root.addHistoryEntry(uri, callUUID, direction)],
    ['people', () => keepPeopleOfRoom(root, record)],
    ['missed mark', () => missedAs && markMissed(root, uri, missedAs)],
    ['note', () => saveNote()],
    [
      'call record',
      () => root._publishCallRecord({ callId, uri, direction, duration, mediaType: media, startTime, extras }),
    ],
    ['history', () => root.updateHistoryEntry(uri, callUUID, duration, media, direction)],
    ['permission', () => root.requestDisplayOverOtherAppsPermission()],
  ];
  // After what is being drawn: the user is on the way to another screen.
  root._session.after(0, () => void keepAll(callUUID, steps));
}

async function keepAll(callUUID: string, steps: Step[]): Promise<void> {
  for (const [name, keep] of steps) {
    try {
      await keep();
    } catch (error) {
      timestampedLog('[call]', callUUID, 'has no', name, ':', error);
    }
  }
}

/** Whoever was in the room is offered again the next time. */
function keepPeopleOfRoom(root: Nuvra, { callUUID, uri }: CallRecord): void {
  const people = root._historyConferenceParticipants.get(callUUID);
  root._historyConferenceParticipants.delete(callUUID);
  if (people) root.appendInvitedParties(uri, people);
}

export function markMissed(
  root: Nuvra,
  uri: string,
  id: string,
  reason: 'missedCallDnd' | 'missedCallForeground' = 'missedCallForeground',
): Promise<boolean> | undefined {
  const { missedCalls } = root.state;
  const contact = root.lookupContact(root._callPeer(uri));
  if (!contact) return undefined;
  if (!missedCalls.includes(id)) root.setState({ missedCalls: [...missedCalls, id] });
  timestampedLog('[call] missed call from', uri);
  const mark = ({ tags, unread }: Contact): Partial<Contact> | null =>
    unread.includes(id) && tags.includes('missed')
      ? null
      : { unread: [...new Set([...unread, id])], tags: withTag(tags, 'missed') };
  return root.changeContact(contact.id, mark, reason);
}

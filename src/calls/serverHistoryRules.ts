import type { ServerCall } from '../accounts/serverConfiguration';
import { isPhoneNumber, normalizeAnonymousUri } from '../foundation/addresses';
import { userPart } from '../foundation/addressParts';
import { dateInZone } from '../foundation/zonedTimes';

export interface ServerCallHistory {
  placed: readonly ServerCall[];
  received: readonly ServerCall[];
}

/** A call that the server has seen. */
export interface ServerHistoryEntry extends ServerCall {
  direction: 'incoming' | 'outgoing';
  /** The other side, as contacts are kept. */
  uri: string;
  /** Null when the server doesn't tell it. */
  startedAt: Date | null;
}

/** Tells whether a history is the one that was handled last. */
export const idsOf = ({ placed, received }: ServerCallHistory): string =>
  [...received, ...placed]
    .map(({ sessionId }) => sessionId)
    .filter(Boolean)
    .sort()
    .join(',');

/** Newest first. */
export function entriesOf({ placed, received }: ServerCallHistory): ServerHistoryEntry[] {
  const entries = [
    ...received.map((call) => entryOf(call, 'incoming')),
    ...placed.map((call) => entryOf(call, 'outgoing')),
  ];
  return entries.filter(({ uri }) => uri).sort((one, other) => timeOf(other) - timeOf(one));
}

const timeOf = ({ startedAt }: ServerHistoryEntry): number => startedAt?.getTime() ?? 0;

const entryOf = (call: ServerCall, direction: ServerHistoryEntry['direction']): ServerHistoryEntry => ({
  ...call,
  direction,
  uri: peerOf(call.remoteParty),
  startedAt: call.timezone ? dateInZone(call.startTime, call.timezone) : null,
});

/** Telephone numbers come in many forms, and are kept in one. */
export function peerOf(remoteParty: string): string {
  const address = normalizeAnonymousUri(remoteParty.toLowerCase());
  const number = userPart(address).replace(/[\s()-]/g, '');
  return isPhoneNumber(number) ? number.replace(/^00/, '+') : address;
}

/** Each address with its newest call that is not among the known ones. */
export function newestOfEach(entries: readonly ServerHistoryEntry[], known: ReadonlySet<string>): ServerHistoryEntry[] {
  const kept = new Map<string, ServerHistoryEntry>();
  for (const entry of entries) if (!known.has(entry.sessionId) && !kept.has(entry.uri)) kept.set(entry.uri, entry);
  return [...kept.values()];
}

import type { ServerCall } from '../../accounts/signingIn/serverConfiguration';
import { givenName } from '../../foundation/givenName';
import { dateInZone } from './zonedTimes';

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

/** Newest first. `peerOf` tells in whose chat a call stands. */
export function entriesOf(
  { placed, received }: ServerCallHistory,
  peerOf: (address: string) => string,
): ServerHistoryEntry[] {
  const entryOf = (call: ServerCall, direction: ServerHistoryEntry['direction']): ServerHistoryEntry => ({
    ...call,
    displayName: givenName(call.displayName),
    direction,
    uri: peerOf(call.remoteParty.toLowerCase()),
    startedAt: call.timezone ? dateInZone(call.startTime, call.timezone) : null,
  });
  const entries = [
    ...received.map((call) => entryOf(call, 'incoming')),
    ...placed.map((call) => entryOf(call, 'outgoing')),
  ];
  return entries.filter(({ uri }) => uri).sort((one, other) => timeOf(other) - timeOf(one));
}

const timeOf = ({ startedAt }: ServerHistoryEntry): number => startedAt?.getTime() ?? 0;

/** Each address with its newest call that is not among the known ones. */
export function newestOfEach(entries: readonly ServerHistoryEntry[], known: ReadonlySet<string>): ServerHistoryEntry[] {
  const kept = new Map<string, ServerHistoryEntry>();
  for (const entry of entries) if (!known.has(entry.sessionId) && !kept.has(entry.uri)) kept.set(entry.uri, entry);
  return [...kept.values()];
}

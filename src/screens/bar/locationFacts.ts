import type { Contact } from '../../contacts/contact';
import type { ActiveShareRow } from '../../location/state';
import { hasBidirectionalChat } from '../home/homeRules';
import type { LocationFacts } from './menuEntries';
import type { NavigationBarProps } from './route';

type Running = ActiveShareRow & { kind: NonNullable<ActiveShareRow['kind']> };
const isRunning = (row: ActiveShareRow): row is Running => row.owned && row.kind !== null;

/** What this phone runs, for whoever wants to pause it: the plain share, else the meeting. */
export function ownShareWith(uri: string, rows: readonly ActiveShareRow[]): Running | null {
  const own = rows.filter(isRunning).filter((row) => row.uri === uri);
  return own.find(({ type }) => type === 'share') ?? own[0] ?? null;
}

export const runningShares = (rows: readonly ActiveShareRow[]): readonly Running[] => rows.filter(isRunning);

export function locationFacts(
  { uri }: Contact,
  { locationSimulatorEnabled, messages, shareRows }: NavigationBarProps,
): LocationFacts {
  const own = ownShareWith(uri, shareRows);
  const isLive = shareRows.some((row) => row.uri === uri);
  return {
    isLive,
    ownShare: own && { isPaused: own.paused, canBeSimulated: locationSimulatorEnabled },
    hasSessions: isLive,
    isTwoWay: hasBidirectionalChat(messages[uri]),
    isSimulating: shareRows.some(({ isSimulated }) => isSimulated),
  };
}

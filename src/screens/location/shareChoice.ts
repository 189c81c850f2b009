import type { LocationPermissionLevel } from '../../location/payload';
import type { ShareChoice } from '../../location/shareDialog';
import type { LiveTypes } from '../../location/state';

export type ShareMode = 'once' | 'untilStopped' | 'untilReturn' | 'meet';

export interface ShareInterval {
  label: string;
  /** Milliseconds. */
  value: number;
  /** As notes in the chat say it. */
  periodLabel: string;
  kind: 'once' | 'fixed';
}

const HOUR_MS = 3_600_000;
const hours = (count: number): ShareInterval => {
  const label = `${count} hours`;
  return { label, value: count * HOUR_MS, periodLabel: label, kind: 'fixed' };
};

/** What is remembered for a contact names them by their place here. */
export const SHARE_INTERVALS: readonly ShareInterval[] = [
  { label: 'Once', value: 0, periodLabel: 'now', kind: 'once' },
  hours(2),
  hours(4),
  hours(8),
  hours(24),
];
const EIGHT_HOURS = 3;

export interface ShareSelection {
  mode: ShareMode;
  /** Of the intervals; a mode without a period keeps the one that was chosen before. */
  selectedInterval: number;
}

export interface ShareCircumstances {
  liveTypes: LiveTypes;
  permissionLevel: LocationPermissionLevel | null;
  /** The dialog is about a place to meet at. */
  meetMode: boolean;
}

export interface ShareOccasion extends ShareCircumstances {
  isCaregiver: boolean;
  selfShare: boolean;
  /** What the user has chosen for this contact the last time. */
  lastShareOption: { mode?: unknown; selectedInterval?: unknown } | null;
}

const once: ShareSelection = { mode: 'once', selectedInterval: 0 };
const meeting: ShareSelection = { mode: 'meet', selectedInterval: EIGHT_HOURS };

export const isForegroundOnly = (level: LocationPermissionLevel | null): boolean =>
  level === 'whenInUse' || level === 'foregroundOnly';

/** Caregivers are to see the user until they are back, and nobody meets themselves. */
export const canMeet = ({ isCaregiver, selfShare }: Pick<ShareOccasion, 'isCaregiver' | 'selfShare'>): boolean =>
  !isCaregiver && !selfShare;

const isFixed = (index: number): boolean => SHARE_INTERVALS[index]?.kind === 'fixed';
const fixedOr8Hours = (index: number): number => (isFixed(index) ? index : EIGHT_HOURS);

/** With a contact, one live share of each sort can run. */
const runsAlready = (mode: ShareMode, { meet, share }: LiveTypes): boolean =>
  mode === 'meet' ? meet : mode !== 'once' && share;

export const isModeBlocked = (mode: ShareMode, { liveTypes, permissionLevel }: ShareCircumstances): boolean =>
  mode !== 'once' && (isForegroundOnly(permissionLevel) || runsAlready(mode, liveTypes));

export const areIntervalsBlocked = (mode: ShareMode, { liveTypes, permissionLevel }: ShareCircumstances): boolean =>
  isForegroundOnly(permissionLevel) || (liveTypes.share && mode !== 'meet');

export function defaultSelectionFor(occasion: ShareOccasion): ShareSelection {
  const { liveTypes, meetMode } = occasion;
  if (meetMode) return meeting;
  const wanted = usualSelection(occasion);
  if (!runsAlready(wanted.mode, liveTypes)) return wanted;
  return liveTypes.meet || !canMeet(occasion) ? once : meeting;
}

function usualSelection({ isCaregiver, lastShareOption, permissionLevel }: ShareOccasion): ShareSelection {
  if (isForegroundOnly(permissionLevel)) return once;
  if (isCaregiver || lastShareOption?.mode === 'untilReturn') return { mode: 'untilReturn', selectedInterval: 0 };
  if (lastShareOption?.mode !== 'untilStopped') return once;
  return { mode: 'untilStopped', selectedInterval: fixedOr8Hours(Number(lastShareOption.selectedInterval)) };
}

export function withMode({ selectedInterval }: ShareSelection, mode: ShareMode): ShareSelection {
  if (mode === 'once') return once;
  return { mode, selectedInterval: mode === 'untilReturn' ? selectedInterval : fixedOr8Hours(selectedInterval) };
}

/**
 * A meeting hides where the user sets off. When it becomes impossible, nothing else may stand in for it unseen: the
 * choice itself changes. At a place to meet there is no other choice.
 */
export const withoutImpossibleMeeting = (selection: ShareSelection, now: ShareCircumstances): ShareSelection =>
  selection.mode === 'meet' && !now.meetMode && isModeBlocked('meet', now) ? once : selection;

export type EffectiveShare = Pick<ShareChoice, 'durationMs' | 'kind' | 'periodLabel'>;

/** What a choice means, whether it is possible or not. */
export function effectiveShare({ mode, selectedInterval }: ShareSelection): EffectiveShare {
  if (mode === 'untilReturn') return { durationMs: 8 * HOUR_MS, periodLabel: 'until I return', kind: 'untilIReturn' };
  const { kind, periodLabel, value } = SHARE_INTERVALS[mode === 'once' ? 0 : fixedOr8Hours(selectedInterval)]!;
  if (mode === 'meet') return { durationMs: value, periodLabel: 'until we meet', kind: 'meetingRequest' };
  return { durationMs: value, periodLabel, kind };
}

/** What "Start" starts: one position, where the choice has become impossible. */
export function possibleSelection(selection: ShareSelection, now: ShareCircumstances): ShareSelection {
  if (now.meetMode) return { ...meeting, selectedInterval: selection.selectedInterval };
  return isModeBlocked(selection.mode, now) ? { ...once, selectedInterval: selection.selectedInterval } : selection;
}

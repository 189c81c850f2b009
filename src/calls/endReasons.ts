import { type CallEndReason, callEndReasons } from '../platform/callScreen';

const { failed, remoteEnded, unanswered } = callEndReasons;

export interface CallEnd {
  /** What the user reads. */
  text: string;
  /** What the phone's call screen is told. */
  native: CallEndReason;
  /** Nothing sounds when the caller gave up. */
  isSilent: boolean;
}

type Row = readonly [
  pattern: RegExp,
  text: string | ((reason: string) => string),
  native: CallEndReason,
  isSilent?: 'silent',
];
const asItCame = (reason: string): string => reason;

/** The first that fits counts. */
const rows: readonly Row[] = [
  [/402/, 'Payment required', failed],
  [/403/, 'Call forbidden', failed],
  [/404/, 'User not found', failed],
  [/408/, 'No answer', failed],
  [/482/, 'Loop detected', failed],
  [/480/, 'Not online', unanswered],
  [/486/, 'Busy', remoteEnded],
  [/487/, 'Cancelled', remoteEnded, 'silent'],
  [/488/, 'Unacceptable media', failed],
  [/4\d\d/, asItCame, failed],
  [/DNS/, 'Domain not found', failed],
  [/603/, 'Server rejected call', remoteEnded],
  [/[56]\d\d/, (reason) => `Server failure: ${reason}`, failed],
  [/904/, 'Wrong account or password', failed],
  [/^kicked$/, 'Disconnected', remoteEnded],
  [/^/, asItCame, failed],
];

/** Nobody was called: these go first. */
const rowsOfRooms: readonly Row[] = [[/404/, 'No such room', failed]];

export function callEnd(reason: string | undefined, before: string | null, isRoom = false): CallEnd {
  if (!reason || reason.includes('200')) return endWithoutFault(before);
  const known = isRoom ? [...rowsOfRooms, ...rows] : rows;
  const [, say, native, isSilent] = known.find(([pattern]) => pattern.test(reason))!;
  const text = typeof say === 'string' ? say : say(reason);
  return {
    text: text.includes('DTLS alert') ? 'TLS media failure' : text,
    native,
    isSilent: isSilent === 'silent',
  };
}

function endWithoutFault(before: string | null): CallEnd {
  if (before === 'progress') return { text: 'Call timeout', native: failed, isSilent: false };
  if (before === 'incoming' || before === 'proceeding')
    return { text: 'Call cancelled', native: unanswered, isSilent: true };
  return { text: 'Hangup', native: remoteEnded, isSilent: false };
}

import { APP_VERSION, DEVICE_NAME, OS_LABEL } from '../foundation/deviceTexts';
import { phone } from '../platform/phone';
import type { CrashRecord } from './crashCapture';

/** How the app ended once, as the system remembers it. */
export interface AppExit {
  /** Milliseconds since 1970. */
  timestamp: number;
  reason: number;
  reasonText?: string | null;
  description?: string | null;
  processName?: string | null;
  importance?: number | null;
  /** Kilobytes. */
  pss?: number | null;
  rss?: number | null;
  /** What all threads were doing. */
  trace?: string | null;
  traceUnavailableReason?: string | null;
}

const MATCHES_WITHIN_MS = 60_000;

function isoText(time: number): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? String(time) : date.toISOString();
}

const textOf = (value: string | number | null | undefined): string => String(value ?? '');
const header = (label: string, value: string): string => `${label}:`.padEnd(11) + value;
const detail = (label: string, value: string): string => `${label}:`.padEnd(13) + value;

/** What the app itself noted of the same crash. */
export function matchJsCrash(records: readonly CrashRecord[], exitTime: number): CrashRecord | null {
  let match: CrashRecord | null = null;
  let nearest = MATCHES_WITHIN_MS;
  for (const record of records) {
    const distance = Math.abs(record.ts - exitTime);
    if (distance < nearest || (distance === nearest && !match)) [match, nearest] = [record, distance];
  }
  return match;
}

function crashLines({ ts, isFatal, kind, name, message, stack }: CrashRecord, exitTime: number): string[] {
  const difference = ts - exitTime;
  const error = [name, message].filter(Boolean).join(': ');
  return [
    '',
    '---- JS crash captured in-app ----',
    detail('captured', `${isoText(ts)}  (${difference >= 0 ? '+' : ''}${difference}ms vs OS exit)`),
    detail('fatal', (isFatal ? 'yes' : 'no') + (kind ? `   kind: ${kind}` : '')),
    ...(error ? [detail('error', error)] : []),
    stack || '(no stack captured)',
    '---- end JS crash ----',
  ];
}

function traceLines(exit: AppExit, records: readonly CrashRecord[]): string[] {
  if (exit.trace) return ['---- thread dump ----', exit.trace, '---- end thread dump ----'];
  const why = exit.traceUnavailableReason ? ` — ${exit.traceUnavailableReason}` : '';
  const crash = matchJsCrash(records, exit.timestamp);
  return [`(no thread dump retained for this exit${why})`, ...(crash ? crashLines(crash, exit.timestamp) : [])];
}

const exitLines = (exit: AppExit, number: number, records: readonly CrashRecord[]): string[] => [
  `================ exit #${number} ================`,
  detail('when', isoText(exit.timestamp)),
  detail('reason', exit.reasonText || textOf(exit.reason)),
  detail('description', textOf(exit.description)),
  detail('process', textOf(exit.processName)),
  detail('importance', textOf(exit.importance)),
  detail('pss/rss KB', `${textOf(exit.pss)} / ${textOf(exit.rss)}`),
  '',
  ...traceLines(exit, records),
  '',
];

export function formatReport(
  exits: readonly AppExit[],
  account: string,
  records: readonly CrashRecord[],
  now: number,
): string {
  const { os, osVersion } = phone.device;
  return [
    'NUVRA app exit report',
    header('account', account || 'unknown'),
    header('generated', isoText(now)),
    header('platform', `${os} ${osVersion}`.trim()),
    header('app', APP_VERSION || 'unknown'),
    header('device', DEVICE_NAME ? `${DEVICE_NAME} (${OS_LABEL})` : OS_LABEL || 'unknown'),
    header('records', String(exits.length)),
    '',
    ...exits.flatMap((exit, index) => exitLines(exit, index + 1, records)),
  ].join('\n');
}

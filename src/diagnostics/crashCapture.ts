import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import type { MarkedError } from '../platform/errors';
import { phone } from '../platform/phone';

export const CRASH_RECORDS_KEY = 'crashCapture.records';
const MOST_RECORDS = 10;
const MOST_STACK = 8000;

/** An error that nobody caught. */
export interface CrashRecord {
  /** Milliseconds since 1970. */
  ts: number;
  isFatal: boolean;
  kind: string;
  name: string;
  message: string;
  stack: string;
}

/** Those of this run, and from `loading` on also the earlier ones. */
let records: CrashRecord[] = [];
let loading: Promise<void> | null = null;
let isInstalled = false;

const newest = (list: CrashRecord[]): CrashRecord[] => list.slice(-MOST_RECORDS);

async function readStored(): Promise<CrashRecord[]> {
  const stored = await jsonStore.get<unknown>(CRASH_RECORDS_KEY).catch(() => null);
  return Array.isArray(stored)
    ? stored.filter((one): one is CrashRecord => typeof one === 'object' && one !== null)
    : [];
}

/** Once in each run: from then on, what is stored follows `records`. */
const load = (): Promise<void> =>
  (loading ??= readStored().then(async (stored) => {
    const isNews = records.length > 0; // stored alone, without the earlier ones
    records = newest([...stored, ...records]);
    if (isNews) await store();
  }));

const store = (): Promise<void> => jsonStore.set(CRASH_RECORDS_KEY, records).catch(() => undefined);

export function crashRecord(error: unknown, isFatal: boolean, kind: string, ts: number): CrashRecord {
  const { name, message, stack } = (typeof error === 'object' && error ? error : {}) as Partial<Error>;
  const text = stack ?? '';
  return {
    ts,
    isFatal,
    kind,
    name: name ?? '',
    message: message ?? (typeof error === 'string' ? error : ''),
    stack: text.length > MOST_STACK ? `${text.slice(0, MOST_STACK)}\n... [truncated] ...` : text,
  };
}

function record(error: unknown, isFatal: boolean, kind: string): void {
  const crash = crashRecord(error, isFatal, kind, Date.now());
  records = newest([...records, crash]);
  void store(); // at once: the app may be about to close
  const what = crash.name || crash.message || '(no message)';
  timestampedLog('[crash-capture] recorded', kind, isFatal ? '(fatal)' : '', what);
}

/** First of all when the app starts: from then on its uncaught errors are kept for the next start. */
export function installCrashCapture(): void {
  if (isInstalled) return;
  isInstalled = true;
  void load();
  const former = phone.errors.handler();
  phone.errors.setHandler((error, isFatal) => {
    record(error, isFatal, 'uncaughtException');
    former(error, isFatal);
  });
  phone.errors.onRejection((reason) => record(reason, false, 'unhandledRejection'));
  timestampedLog(`[crash-capture] installed (platform ${phone.device.os})`);
}

export const getCrashRecords = readStored;

/** Forgets what happened up to then, in milliseconds since 1970. */
export async function pruneCrashRecords(watermark: number): Promise<void> {
  await load();
  const after = Number.isFinite(watermark) ? watermark : 0;
  records = records.filter(({ ts }) => typeof ts === 'number' && ts > after);
  await store();
}

/** For developers, who want to see the report arrive. */
export function throwTestCrash(kind: 'fatal' | 'rejection' = 'fatal', { force = false } = {}): void {
  if (!force) return;
  timestampedLog('[crash-capture] throwTestCrash requested:', kind);
  if (kind === 'rejection') {
    void Promise.reject(new Error('NUVRA dev test - intentional unhandled promise rejection'));
    return;
  }
  phone.timers.after(0, () => {
    const crash: MarkedError = new Error('NUVRA dev test crash - intentional (throwTestCrash)');
    crash.isFatal = true;
    throw crash;
  });
}

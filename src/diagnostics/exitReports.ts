import { operations } from '../core/operations';
import { jsonStore } from '../foundation/jsonStore';
import { phone } from '../platform/phone';
import { anonymizeEmails } from './anonymizeEmails';
import { getCrashRecords, pruneCrashRecords } from './crashCapture';
import { type AppExit, formatReport } from './exitReportText';
import { reportSubjects } from './supportFile';

const WATERMARK_KEY = 'appExitReporter.lastTimestamp';
const RETRY_KEY = 'appExitReporter.retry';
const DAY_MS = 24 * 60 * 60 * 1000;
const FIRST_LOOK_BACK_DAYS = 7;
const MOST_EXITS = 20;
const MOST_ATTEMPTS = 10;
const TRIED_FOR_MS = 3 * DAY_MS;
const NOT_RESPONDING = 6;
/** As Android numbers them: a crash, one in native code, and an app that no longer answers. */
const reported = new Set([4, 5, NOT_RESPONDING]);

export interface ExitReportOptions {
  accountId: string;
  /** Answers whether the report is on its way. */
  dispatch(report: string, subject: string): Promise<boolean>;
  log(...values: unknown[]): void;
}

/** A report that didn't get through. */
interface Retry {
  /** Of its earliest exit; all times in milliseconds since 1970. */
  ts: number;
  attempts: number;
  firstAttempt: number;
}

const storedRetry = async (): Promise<Retry | null> => jsonStore.get<Retry>(RETRY_KEY).catch(() => null);

export const exitReports = operations({
  /** Tells support of crashes since the last time, each once. */
  async flushExitReports(options: ExitReportOptions): Promise<void> {
    try {
      await report(options);
    } catch (error) {
      options.log('[exit-report] flush error:', (error as Error).message);
    }
  },
});

async function report({ accountId, dispatch, log }: ExitReportOptions): Promise<void> {
  if (!phone.modules.AppExitInfo) return;
  const now = Date.now();
  const watermark = await readWatermark(now, log);
  const exits = (await phone.modules.AppExitInfo.getRecentExits(watermark, MOST_EXITS)) as unknown as AppExit[];
  if (!exits.length) return;
  const newest = Math.max(watermark, ...exits.map(({ timestamp }) => timestamp).filter(Number.isFinite));
  const crashes = exits
    .filter(({ reason }) => reported.has(reason))
    .sort((one, other) => one.timestamp - other.timestamp);

  if (crashes.length) {
    const text = anonymizeEmails(formatReport(crashes, accountId, await getCrashRecords(), now));
    const hasHung = crashes.some(({ reason }) => reason === NOT_RESPONDING);
    const subject = hasHung ? reportSubjects.notResponding : reportSubjects.crash;
    log('[exit-report] dispatching', crashes.length, 'exit(s) to support, subject=', subject);
    const isDelivered = await dispatch(text, subject).catch((error: Error) => {
      log('[exit-report] dispatch threw:', error.message);
      return false;
    });
    const first = crashes[0]!.timestamp;
    if (!isDelivered && (await isTriedAgain(first, now, log))) {
      // The next start sees these exits again, and still has what the app noted of them.
      await phone.keyValue.set(WATERMARK_KEY, String(Math.min(newest, first - 1))).catch(() => undefined);
      return;
    }
    await jsonStore.remove(RETRY_KEY).catch(() => undefined);
  }
  await phone.keyValue.set(WATERMARK_KEY, String(newest)).catch(() => undefined);
  await pruneCrashRecords(newest);
}

async function readWatermark(now: number, log: ExitReportOptions['log']): Promise<number> {
  const stored = Number.parseInt((await phone.keyValue.get(WATERMARK_KEY).catch(() => null)) ?? '', 10);
  if (!Number.isNaN(stored)) return stored;
  log('[exit-report] no watermark - first run, looking back', FIRST_LOOK_BACK_DAYS, 'day(s) only');
  return now - FIRST_LOOK_BACK_DAYS * DAY_MS;
}

/** False when it was tried often or long enough. */
async function isTriedAgain(first: number, now: number, log: ExitReportOptions['log']): Promise<boolean> {
  const stored = await storedRetry();
  const isSame = stored?.ts === first && Number.isFinite(stored.attempts) && Number.isFinite(stored.firstAttempt);
  const { attempts, firstAttempt } = isSame ? stored : { attempts: 0, firstAttempt: now };
  const retry: Retry = { ts: first, attempts: attempts + 1, firstAttempt };
  if (retry.attempts >= MOST_ATTEMPTS || now - firstAttempt >= TRIED_FOR_MS) {
    const hours = Math.round((now - firstAttempt) / 3_600_000);
    const what = ['exit', new Date(first).toISOString(), 'after', retry.attempts, 'attempt(s) over', hours, 'h'];
    log('[exit-report] giving up on report for', ...what, '-', 'advancing watermark past it');
    return false;
  }
  log('[exit-report] dispatch not delivered - will retry next launch', '(attempt', retry.attempts, 'of', '10)');
  await jsonStore.set(RETRY_KEY, retry).catch(() => undefined);
  return true;
}

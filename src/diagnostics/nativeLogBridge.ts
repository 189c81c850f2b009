import { operations } from '../core/operations';
import { foldLines, log2file, timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';

const nativeLine = /^(\d{4}-\d{2}-\d{2})T(\d{2}:\d{2}:\d{2}\.\d{3})\s*\|\s*([A-Za-z]+)\s*\|\s*pid=\d+\s*\|\s*(.*)$/;

export interface Replayed {
  replayed: number;
  skipped?: 'no-native-module' | 'in-flight';
}

let isListening = false;
let isReplaying = false;

/** With the time at which the phone has written it, not that of today. */
function write(line: string): void {
  if (!line) return;
  const text = foldLines(line);
  const [, date, time, level, message] = nativeLine.exec(text) ?? [];
  if (date) log2file(`${date} ${time} [native] ${level} ${message}`);
  else timestampedLog('[native]', text);
}

/** What the phone itself notes about the app, also while that is closed, stands in the app's log. */
export const nativeLogBridge = operations({
  async replayPersistedNativeLogs(): Promise<Replayed> {
    const logger = phone.modules.NativeLogger;
    if (!logger) return { replayed: 0, skipped: 'no-native-module' };
    if (isReplaying) return { replayed: 0, skipped: 'in-flight' };
    isReplaying = true;
    let replayed = 0;
    try {
      subscribeNativeLogStream(); // first, or what is written meanwhile would be missing
      for (const line of (await logger.getPersistedLogs()).split('\n').filter(Boolean)) {
        write(line);
        replayed += 1;
      }
      await logger.acknowledgePersistedLogs();
    } catch (error) {
      console.log('[APPLOG] [native] replay failed:', phone.device.os, (error as Error).message);
    } finally {
      isReplaying = false;
    }
    return { replayed };
  },
});

/** For as long as the app runs. */
function subscribeNativeLogStream(): void {
  if (isListening) return;
  isListening = true;
  phone.events.on<string | { line: string }>('NativeLogLine', (payload) =>
    write(typeof payload === 'string' ? payload : payload.line),
  );
}

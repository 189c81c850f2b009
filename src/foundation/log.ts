import { type Phone, phone } from '../platform/phone';
import { currentLog } from './logFiles';

export { setLogAccount } from './logFiles';

/** Lines from before the phone was there; they go out with the first one after. */
let early = '';

/** "07", but 12: for clock displays. */
export const appendLeadingZeroes = (value: number): string | number => (value <= 9 ? `0${value}` : value);

export const getLogfilePath = (): string => currentLog().path;

/** One line, whatever the text holds. */
export const foldLines = (text: string): string => text.trimEnd().replace(/\r\n|\r|\n/g, ' \\n ');

function localDate(date: Date): string {
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(appendLeadingZeroes).join('-');
}

function localTime(date: Date): string {
  return [date.getHours(), date.getMinutes(), date.getSeconds()].map(appendLeadingZeroes).join(':');
}

function asText(value: unknown): string {
  if (value instanceof Error) {
    const what = `${value.name || 'Error'}: ${value.message || String(value)}`;
    return value.stack ? `${what} | ${value.stack}` : what;
  }
  if (typeof value !== 'object') return String(value as string);
  try {
    return JSON.stringify(value);
  } catch {
    return '[Unserializable object]';
  }
}

/** The log viewer finds everything about calls under one tag, also lines whose writer did not think of it. */
const lacksCallTag = (line: string): boolean => /\bcall(s|ed|ing)?\b/i.test(line) && !line.includes('[call]');

export function logLine(at: Date, values: unknown[]): string {
  const rest = [localTime(at), ...values.map(asText)].join(' ');
  return [localDate(at), ...(lacksCallTag(rest) ? ['[call]'] : []), rest].join(' ');
}

/** Adds a ready-made line to the account's log and shows it on the console. Never fails, never waits. */
export function log2file(text: unknown): void {
  const line = foldLines(String(text));
  console.log(`[APPLOG] ${line}`);
  early += `${line}\r\n`;
  if (!(phone as Phone | undefined)?.files) return;
  const lines = early;
  early = '';
  currentLog()
    .append(lines)
    .catch((error: Error) => console.log(error.message));
}

/** Logs the values behind the local date and time. Begin with a topic tag, such as "[message]". */
export function timestampedLog(...values: unknown[]): void {
  log2file(logLine(new Date(), values));
}

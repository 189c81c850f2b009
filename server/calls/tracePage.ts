/*
 * Builds a whole HTML page from a call id and its steps, one table row for each step in the order
 * given.
 */
import type { CallStep } from './Call';

const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
/**
 * One pass over the text, so the "&" of a fresh "&lt;" is not escaped again: "a<b" becomes
 * "a&lt;b".
 */
const escaped = (text: string): string => text.replace(/[&<>"]/g, (sign) => signs[sign]!);

const style =
  ':root{color-scheme:light dark;font:16px/1.5 system-ui,Arial,sans-serif}body{max-width:44em;margin:6vh auto;padding:0 16px}' +
  'table{border-collapse:collapse;width:100%}td,th{text-align:left;padding:6px 5px;border-bottom:1px solid #8885}' +
  'code{overflow-wrap:anywhere}';

/** How a call went, step by step, without anything that was said or shown. */
export function tracePage(callId: string, steps: readonly CallStep[]): string {
  const rows = steps.map(({ at, by, reason = '', what }) => {
    // Cuts the time of day out of the ISO form: "2024-01-02T03:04:05.678Z" gives "03:04:05.678".
    // The order matches the table's headings.
    const cells = [new Date(at).toISOString().slice(11, 23), by, what, reason];
    return `<tr>${cells.map((cell) => `<td>${escaped(cell)}</td>`).join('')}</tr>`;
  });
  return (
    `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">` +
    `<title>SIP trace</title><style>${style}</style><h1>SIP trace</h1><p>Call <code>${escaped(callId)}</code></p>` +
    `<table><tr><th>Time (UTC)</th><th>From</th><th>Message</th><th>Reason</th></tr>${rows.join('')}</table></html>`
  );
}

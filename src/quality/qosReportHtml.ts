/*
 * Builds the same report as a self-contained HTML page. It takes its contents from contentsOf, as
 * the text report does, so a change there reaches both. Values pass through text as they are put
 * in, while element, table's frame and pageOf join finished markup and escape nothing themselves.
 * Whoever adds a field has to escape it at that point.
 */
import { type Cells, contentsOf, HOP_TITLES, type QosReport } from './reportContents';

const escapes: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
/**
 * One pass over the string, so the "&" of an entity just written isn't escaped again: "<b>"
 * becomes "&lt;b&gt;".
 */
const text = (value: string | number): string => String(value).replace(/[&<>"]/g, (sign) => escapes[sign]!);

const style = [
  'body{font:14px system-ui,-apple-system,Roboto,Arial,sans-serif;margin:16px;color:#1c2733;background:#fff}',
  'h2,h3{color:#1f5f99;margin:18px 0 6px}h2{font-size:17px}h3{font-size:14px}',
  '.verdict{font-weight:600}.ok{color:#1b7a34}.bad{color:#b26b00}.broken{color:#b00020}',
  '.scroll{overflow-x:auto}table{width:100%;border-collapse:collapse;margin:6px 0}',
  'th,td{border:1px solid #d5dde5;padding:4px 7px;text-align:left}th{background:#e8eff6}',
  'tbody tr:nth-child(even){background:#f5f8fb}.num{text-align:right;font-variant-numeric:tabular-nums}',
  '.mono{font-family:Menlo,monospace;overflow-wrap:anywhere}.note{font-size:12px;color:#66727f;font-style:italic}',
].join('');

/**
 * The content is inserted as it stands and must already be markup or escaped text. An empty kind
 * leaves the class attribute out.
 */
const element = (name: string, content: string, kind = ''): string =>
  `<${name}${kind && ` class="${kind}"`}>${content}</${name}>`;
const line = (content: string): string => element('div', content, 'kv');
const note = (content: string): string => element('div', content, 'note');
const bold = (label: string): string => element('b', label);

/** `counts`: the columns that hold numbers. */
function table(rows: readonly Cells[], counts: readonly number[], header: readonly string[] | null = null): string {
  // Escapes each cell, so callers hand over raw values. The column's position decides whether it
  // is set to the right as a number, in the header too.
  const cells = (row: Cells, name: string): string =>
    element('tr', row.map((cell, column) => element(name, text(cell), counts.includes(column) ? 'num' : '')).join(''));
  const head = header ? element('thead', cells(header, 'th')) : '';
  // The outer box lets a wide table scroll sideways on a narrow screen without moving the page.
  return element(
    'div',
    element('table', head + element('tbody', rows.map((row) => cells(row, 'td')).join(''))),
    'scroll',
  );
}

/**
 * Gives the end of a class attribute, with its leading space: "ok" makes "verdict ok". Only the
 * three known names can come out, so an unexpected evaluation leaves the verdict uncoloured and
 * never reaches the markup.
 */
function colorOf(evaluation: string): string {
  // "one-way" is looked for anywhere in the word, as it may come with an addition; the others must
  // match exactly.
  if (evaluation === 'broken' || evaluation === 'no-media' || evaluation.includes('one-way')) return ' broken';
  return evaluation === 'ok' || evaluation === 'bad' ? ` ${evaluation}` : '';
}

/** The same as a page. All that comes from the server or the other side is text in it. */
export function formatQosReportHtml(report: QosReport, device: string): string {
  const of = contentsOf(report, device);
  const { losses, reconciliation, sip } = of;
  // Stream rows hold kind, direction, packets and route, so only the third column is a number.
  const packets = (rows: readonly Cells[]): string => table(rows, [2]);
  // The first column of a hop row is its name, and the three after it are set as numbers.
  const hops = (rows: readonly Cells[]): string => table(rows, [1, 2, 3], HOP_TITLES);
  const both = (one: string, other: string): string => `<div>${one} &nbsp; ${other}</div>`;
  // Missing parts become empty strings, which leave no trace once joined; in the text report an
  // empty string would be a blank line.
  const head = [
    `<div>${bold('Call-ID')} ${element('span', text(of.callId), 'mono')}</div>`,
    of.session === null ? '' : `<div>${bold('Session')} ${element('span', text(of.session), 'mono')}</div>`,
    of.date === null ? '' : `<div>${bold('Date')} ${text(of.date)}</div>`,
    of.parties ? both(`${bold('From')} ${text(of.parties[0])}`, `${bold('To')} ${text(of.parties[1])}`) : '',
    both(`${bold('Media')} ${text(of.media)}`, `${bold('Duration')} ${text(of.duration)}`),
    `<div>${bold('Device')} ${text(of.device)} (this device)</div>`,
    `<div>${bold('Remote')} ${text(of.remote)}</div>`,
  ];
  // Entities in the fixed headings are written by hand and must not go through text, which would
  // show them literally. The figures are flattened into one line here, while the text report gives
  // each group a line of its own.
  const body = [
    element('div', head.join(''), 'meta'),
    element('h2', 'NuvraServer statistics'),
    element('div', text(of.serverVerdict), `verdict${colorOf(of.evaluation)}`),
    of.webrtc ? element('h3', 'WebRTC media &middot; this device &harr; Janus') + packets(of.webrtc) : '',
    sip
      ? element('h3', `SIP/RTP media &middot; Janus &harr; Pellax ${element('span', '(caller-facing leg)', 'note')}`) +
        (sip.streams ? line(`streams: ${text(sip.streams)}`) : '') +
        packets(sip.rows)
      : '',
    element('h2', 'Tesmo statistics'),
    element('div', text(of.clientVerdict), 'verdict'),
    of.clientRows ? packets(of.clientRows) + line(of.transport.map(text).join(' &middot; ')) : '',
    of.figures ? line(of.figures.flat().map(text).join(' &middot; ')) : '',
    losses
      ? [
          element('h2', 'Loss localization'),
          losses.inbound.length > 0
            ? element('h3', 'inbound &middot; far end &rarr; this device') + hops(losses.inbound)
            : '',
          losses.outbound.length > 0
            ? element('h3', 'outbound &middot; this device &rarr; far end') + hops(losses.outbound)
            : '',
          ...losses.findings.map((finding) => line(`&bull; ${text(finding)}`)),
          losses.confidence ? note(`confidence: ${text(losses.confidence)}`) : '',
        ].join('')
      : '',
    element('h2', 'Reconciliation'),
    typeof reconciliation === 'string'
      ? line(reconciliation.replace('—', '&mdash;'))
      : [
          table(reconciliation.rows, [1, 2, 3], ['dir', 'Tesmo', 'NuvraServer', 'lost']),
          reconciliation.isNegative ? note('negative uplink loss = RTCP/STUN + timing, not real loss') : '',
          ...reconciliation.verdicts.map(([side, verdict]) => line(`${bold(side)} ${text(verdict)}`)),
        ].join(''),
  ];
  // The body is complete and escaped by now; pageOf adds the frame.
  return pageOf(body.join(''));
}

/**
 * Also used for the page that says there is no data. The style is written into the page, so it
 * needs no other file, and the viewport setting fits it to the width of a phone. The body goes in
 * unchanged, so it has to be finished markup.
 */
export const pageOf = (body: string): string =>
  `<!doctype html><html><head><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1"><style>${style}</style></head><body>${body}</body></html>`;

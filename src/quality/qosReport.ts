/*
 * Lays a quality report out as plain text for a fixed-width font. contentsOf decides what is shown
 * and how it is worded; here the pieces are put in order, under dividers and in tables drawn by
 * boxTable. Parts that have no data leave out their headings as well, except the statistics and
 * the reconciliation, which always have one.
 */
import { type Cells, contentsOf, HOP_TITLES, type QosReport } from './reportContents';

/**
 * Pads the bar so that the headings end at the same column: "Tesmo statistics" has 16 letters and
 * gets 12 strokes. A title over 28 gets none.
 */
const divider = (title: string): string => `━━━━━━━━ ${title} ${'━'.repeat(Math.max(0, 28 - title.length))}`;
const labelled = (label: string, text: string | number): string => `${label.padEnd(10)}${text}`;

/** Each column is as wide as its longest cell. */
export function boxTable(rows: readonly Cells[], hasHeader = false): string[] {
  // Rows may differ in length; the longest sets the number of columns, and shorter ones are filled
  // with blanks.
  const columns = Math.max(...rows.map(({ length }) => length));
  const widths = Array.from({ length: columns }, (_, column) =>
    Math.max(...rows.map((row) => String(row[column] ?? '').length)),
  );
  // Takes the left, middle and right sign as one string of three. The 2 makes room for the space
  // on each side of a cell.
  const rule = ([left, middle, right]: string): string =>
    `${left}${widths.map((width) => '─'.repeat(width + 2)).join(middle)}${right}`;
  const lines = rows.map(
    (row) => `│${widths.map((width, column) => ` ${String(row[column] ?? '').padEnd(width)} `).join('│')}│`,
  );
  const [first = '', ...others] = lines;
  return [rule('┌┬┐'), first, ...(hasHeader ? [rule('├┼┤')] : []), ...others, rule('└┴┘')];
}

/** For eyes, and for the log. */
export function formatQosReport(report: QosReport, device: string): string {
  const of = contentsOf(report, device);
  const { reconciliation } = of;
  // An empty string is a blank line, whereas an empty list vanishes when the lines are flattened.
  // Parts left out must therefore be lists.
  const lines: (string | string[])[] = [
    '═══ Quality of Service — call report ═══',
    labelled('Call-ID', of.callId),
    of.session === null ? [] : labelled('Session', of.session),
    of.date === null ? [] : labelled('Date', of.date),
    of.parties ? [labelled('From', of.parties[0]), labelled('To', of.parties[1])] : [],
    `${labelled('Media', of.media)}    Duration  ${of.duration}`,
    `${labelled('Device', of.device)}  (this device)`,
    labelled('Remote', of.remote),
    '',
    divider('NuvraServer statistics'),
    of.serverVerdict,
    of.webrtc ? ['', 'WebRTC media · this device ↔ Janus', ...boxTable(of.webrtc)] : [],
    of.sip
      ? [
          '',
          'SIP/RTP media · Janus ↔ Pellax (caller-facing leg)',
          ...(of.sip.streams ? [`  streams: ${of.sip.streams}`] : []),
          ...boxTable(of.sip.rows),
        ]
      : [],
    '',
    divider('Tesmo statistics'),
    of.clientVerdict,
    of.clientRows ? ['', ...boxTable(of.clientRows), `  ${of.transport.join(' · ')}`] : [],
    of.figures?.map((figures) => `  ${figures.join(' · ')}`) ?? [],
    '',
  ];
  if (of.losses) {
    const { confidence, findings, inbound, outbound } = of.losses;
    lines.push(
      divider('Loss localization'),
      inbound.length > 0 ? ['inbound (far end → this device)', ...boxTable([HOP_TITLES, ...inbound], true)] : [],
      outbound.length > 0 ? ['outbound (this device → far end)', ...boxTable([HOP_TITLES, ...outbound], true)] : [],
      findings.map((finding) => `  • ${finding}`),
      confidence ? `  (confidence: ${confidence})` : [],
      '',
    );
  }
  lines.push(divider('RECONCILIATION'));
  // A string here is the reason why there is nothing to compare.
  if (typeof reconciliation === 'string') lines.push(reconciliation);
  else
    lines.push(
      boxTable([['dir', 'Tesmo', 'NuvraServer', 'lost'], ...reconciliation.rows], true),
      reconciliation.isNegative ? '  (negative uplink loss = RTCP/STUN + timing, not real loss)' : [],
      '',
      reconciliation.verdicts.map(([side, verdict]) => `  ${side.padEnd(11)}${verdict}`),
    );
  // Flattens one level only, which is why tables inside a list are spread into it above.
  return lines.flat().join('\n');
}

/*
 * Checks the quality reports from verdict to finished text and page. One healthy MediaState is
 * varied to reach each verdict, and one set of client figures is reconciled with different server
 * summaries. The summaries go through readServerSummary, as real answers do, so the reading of
 * foreign data is tested along with the formatting.
 */
import { expect, test } from 'vitest';
import type { QosClientResult } from './clientResults';
import { classifyMediaFault, StallWatch } from './mediaFault';
import type { MediaState } from './mediaState';
import { boxTable, formatQosReport } from './qosReport';
import { formatQosReportHtml } from './qosReportHtml';
import { reconcileQos } from './reconcileQos';
import type { QosReport } from './reportContents';
import { readServerSummary } from './serverSummary';
import { readStoredReport } from './storedReport';

/**
 * No cipher is given, so the connection counts as secured through dtlsState alone; changing that
 * one field is enough to undo it.
 */
const good: MediaState = {
  iceState: 'connected',
  pairState: 'succeeded',
  rttMs: 20,
  dtlsState: 'connected',
  srtpCipher: null,
  packetsSent: 1000,
  bytesSent: 0,
  packetsReceived: 1000,
  bytesReceived: 0,
  audioSent: 1000,
  audioReceived: 1000,
};
/**
 * Sets the totals and the sound's counters together, as in a call without pictures.
 */
const audio = (sent: number, received: number): Partial<MediaState> => ({
  packetsSent: sent,
  audioSent: sent,
  packetsReceived: received,
  audioReceived: received,
});

// The numbers sit near the bounds: 150 is under a fifth of 1000, and 15 is one short of the 16
// packets asked for. The two cases without a connection differ only in whether packets had flowed.
test.each<[string, Partial<MediaState>]>([
  ['OK', {}],
  ['SERVER', audio(1000, 150)],
  ['LOCAL', audio(15, 15)],
  ['SERVER', { ...audio(1000, 0), dtlsState: 'new' }],
  ['ENDED', { ...audio(1000, 0), iceState: 'disconnected', pairState: 'none' }],
  ['ICE', { ...audio(0, 0), iceState: 'checking', pairState: 'none' }],
  // One side films: pictures need many more packets than a voice.
  ['OK', { packetsSent: 50_000 }],
])('%s: %o', (domain, change) => {
  expect(classifyMediaFault({ ...good, ...change }).domain).toBe(domain);
});

test('who falls silent in the middle of a call is noticed at the second look', () => {
  const watch = new StallWatch();
  // Received stays at 1000 while sent grows by one per look. The first look records growth at 10
  // s, the second counts one stall, and the third reaches the two that are needed.
  const looks = [10, 20, 30, 40].map((age, look) =>
    watch.judge({ ...good, packetsSent: 1000 + look }, age * 1000, false),
  );
  expect(looks.map(({ domain }) => domain)).toEqual(['OK', 'OK', 'DOWNLINK-STALLED', 'DOWNLINK-STALLED']);
  // The reason names the last growth, not the moment the stall was noticed.
  expect(looks[2]!.reason).toContain('~10s in');
});

/**
 * The fixed side of every comparison below: 1000 sent, 400 received.
 */
const client: QosClientResult = { callId: 'one', packetsSent: 1000, packetsReceived: 400, domain: 'OK', reason: '' };
const summary = (up: number, down: number, more: object = {}): unknown => ({
  media_types: ['audio'],
  evaluation: 'ok',
  media_ok: true,
  legs: { webrtc: { packets_client_to_server: up, packets_server_to_client: down } },
  ...more,
});

test('what the server counts too much is no loss, and what nobody counts is none either', () => {
  // The server has 1010 against 1000 sent, and the phone has 400 against 390 relayed. Both
  // differences are negative and must be shown as 0.
  const over = reconcileQos('one', readServerSummary(summary(1010, 390)), client);
  expect([over.uplink.lost_client_to_server, over.downlink.lost_server_to_client, over.agree]).toEqual([0, 0, true]);
  expect(reconcileQos('one', readServerSummary(summary(950, 400)), client).uplink.lost_client_to_server).toBe(50);
  // A summary without legs has no counts, so loss and agreement are null, which is not the same as
  // 0 or false.
  const between = reconcileQos('one', readServerSummary({ media_types: ['audio'] }), client);
  expect([between.uplink.lost_client_to_server, between.agree]).toEqual([null, null]);
});

test('the report reads well as a text, and what others wrote is only text in its page', () => {
  // The markup in the verdict must come through the text report unchanged and the page escaped.
  // The leading "CALL" is expected to be gone from both.
  const server = readServerSummary(
    summary(950, 400, { evaluation_text: 'CALL <b>fine</b>', ended_at: 1_700_000_000, duration_s: 30 }),
  );
  // No date is given here, so the one in the snapshot has to come from the server's ended_at, in
  // seconds.
  const report: QosReport = {
    call_id: 'one',
    from_uri: 'alice@alpha.test',
    to_uri: 'bob@alpha.test',
    server,
    client,
    reconciliation: reconcileQos('one', server, client),
  };
  // The whole layout is fixed, blank lines and column widths included; any change in wording or
  // spacing shows up here.
  expect(formatQosReport(report, 'Tesmo')).toMatchInlineSnapshot(`
    "═══ Quality of Service — call report ═══
    Call-ID   one
    Date      2023-11-14 22:13:20 UTC
    From      alice@alpha.test
    To        bob@alpha.test
    Media     audio    Duration  30s
    Device    Tesmo  (this device)
    Remote    ?

    ━━━━━━━━ NuvraServer statistics ━━━━━━
    <b>fine</b>

    WebRTC media · this device ↔ Janus
    ┌───────┬─────┬─────┬─────────────┐
    │ audio │ out │ 950 │ ? → Janus:? │
    │ audio │ in  │ 400 │ ? ← Janus:? │
    └───────┴─────┴─────┴─────────────┘

    ━━━━━━━━ Tesmo statistics ━━━━━━━━━━━━
    OK

    ┌───────┬─────┬──────┬─────────────┐
    │ audio │ out │ 1000 │ ? → Janus:? │
    │ audio │ in  │ 400  │ ? ← Janus:? │
    └───────┴─────┴──────┴─────────────┘
      ice ? · dtls ? · rtt ?

    ━━━━━━━━ RECONCILIATION ━━━━━━━━━━━━━━
    ┌─────┬───────┬─────────────┬──────┐
    │ dir │ Tesmo │ NuvraServer │ lost │
    ├─────┼───────┼─────────────┼──────┤
    │ out │ 1000  │ 950         │ 50   │
    │ in  │ 400   │ 400         │ 0    │
    └─────┴───────┴─────────────┴──────┘

      client     OK
      server     <b>fine</b>
      agreement  AGREE"
  `);
  const page = formatQosReportHtml(report, 'Tesmo');
  // The class comes from the evaluation "ok", the content from the escaped verdict.
  expect(page).toContain('<div class="verdict ok">&lt;b&gt;fine&lt;/b&gt;</div>');
  expect(page).toContain('<td>out</td><td class="num">1000</td><td class="num">950</td><td class="num">50</td>');
  // Without the server's half a sentence must take the place of the table.
  expect(formatQosReport({ ...report, server: null }, 'Tesmo')).toContain('not possible without server data');
});

test('columns are as wide as their longest cell', () => {
  // The longest cells are "bcd" and "10", so the columns are 3 and 2 wide, with a space on either
  // side.
  expect(
    boxTable([
      ['a', 10],
      ['bcd', 2],
    ]),
  ).toEqual(['┌─────┬────┐', '│ a   │ 10 │', '│ bcd │ 2  │', '└─────┴────┘']);
});

test('a report that another program has left badly written is shown as far as it can be read', () => {
  // Each field is wrong in its own way: null for an object, a word for a count, a number for a
  // text. The 7 is the one usable count.
  const reconciliation = { uplink: null, downlink: { server_sent: 'many', client_received: 7 }, server_verdict: 5 };
  const stored = { call_id: 'one', sip_trace_url: 3, server: summary(9, 9), client: { domain: 1 }, reconciliation };
  const text = formatQosReport(readStoredReport(stored)!, 'here');
  expect(text).toContain('Call-ID   one');
  // The good count survives beside the bad one, and the loss, which needs both, is "?".
  expect(text).toMatch(/in +│ 7 +│ \? +│ \? /);
  // Values that aren't a report at all give null instead of an empty report.
  expect([null, 7, [], 'report'].map(readStoredReport)).toEqual([null, null, null, null]);
});

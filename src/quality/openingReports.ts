/*
 * Shows how a past call went and opens its trace page. A request's call id leads first to a report
 * stored on the phone, then to one built from the server's summary and this phone's own figures;
 * the result goes into the state that the summary window reads. Failures while looking for either
 * report are turned into null, which ends in a page saying that nothing is available. The
 * operations share _reportWanted, which remembers the request that may still be shown.
 */
import { getQosSummary } from '../accounts/accountApi';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { USER_AGENT } from '../foundation/deviceTexts';
import { timestampedLog } from '../foundation/log';
import { textOrEmpty } from '../foundation/outsideInput';
import { isPathSegment } from '../foundation/pathSegment';
import { phone } from '../platform/phone';
import { clientResults, safeCallId } from './clientResults';
import { formatQosReport } from './qosReport';
import { formatQosReportHtml, pageOf } from './qosReportHtml';
import { reconcileQos } from './reconcileQos';
import { type QosReport, qosSummaryLine } from './reportContents';
import { readServerSummary } from './serverSummary';
import { readStoredReport } from './storedReport';

const PATIENCE_MS = 5000;
const NOTHING = [
  'No QoS data available for this call.',
  'The server-side capture may not have run, or it has aged out.',
];

type Tags = Record<string, unknown>;

/** How past calls went: this phone's figures beside the server's. */
export const openingReports = operations({
  /** The latest one asked for is shown, however long the others take. */
  async openQosSummary(request: Tags): Promise<void> {
    const callId = textOrEmpty(request['callid']);
    if (!callId) return;
    // Set before the first wait, so that a later request can overrule this one.
    this._reportWanted = callId;
    // The server is asked only if no stored report can be read.
    const report =
      (await storedReport(this, callId, textOrEmpty(request['uri']))) ?? (await freshReport(this, callId, request));
    // Another call was asked for during the wait. Its own run shows the result, and this one must
    // not cover it.
    if (this._reportWanted !== callId) return;
    if (!report) {
      // The defaults satisfy the type checker for an indexed read. The same two sentences serve
      // the text and the page.
      const [first = '', second = ''] = NOTHING;
      return this.setState({
        showQosSummaryModal: true,
        qosSummaryCallid: callId,
        qosSummaryReport: NOTHING.join('\n\n'),
        qosSummaryHtml: pageOf(`<h2>Quality of Service</h2><p>${first}</p><p style="color:#66727f">${second}</p>`),
        qosSummaryTraceUrl: '',
      });
    }
    const text = formatQosReport(report, USER_AGENT);
    timestampedLog('[qos] [summary]', qosSummaryLine(report));
    for (const line of [`report for ${callId}`, ...text.split('\n')]) console.log(`[qos] ${line}`);
    this.setState({
      showQosSummaryModal: true,
      qosSummaryCallid: callId,
      qosSummaryReport: text,
      qosSummaryHtml: formatQosReportHtml(report, USER_AGENT),
      qosSummaryTraceUrl: report.sip_trace_url ?? '',
    });
  },

  buildCallTraceUrl({ callid, fromtag, proxyIP, totag }: Tags): string {
    const { traceURL } = this.state;
    // An empty string means that no page can be opened; callers test for it.
    if (!traceURL || !textOrEmpty(callid)) return '';
    // All four fields are sent, with an empty value for a missing one. Encoding keeps signs such
    // as "&" and "@" in a tag from breaking up the query: "a@b" becomes "a%40b".
    const fields = Object.entries({ callid, fromtag, totag, proxyIP });
    const query = fields.map(([name, value]) => `${name}=${encodeURIComponent(textOrEmpty(value))}`).join('&');
    // The configured address may already carry a query, which is then continued with "&".
    return `${traceURL}${traceURL.includes('?') ? '&' : '?'}${query}`;
  },

  async openCallTrace(trace: Tags): Promise<void> {
    // Callers spell these fields in two ways; the first that isn't empty is taken.
    const callid = trace['callid'] || trace['sessionId'];
    const tags = { fromtag: trace['fromtag'] || trace['fromTag'], totag: trace['totag'] || trace['toTag'] };
    const address = this.buildCallTraceUrl({ callid, ...tags, proxyIP: trace['proxyIP'] });
    if (!address)
      return console.log(
        `[trace] openCallTrace: no traceURL configured or missing callid (callid=${textOrEmpty(callid)})`,
      );
    console.log('[trace] opening SIP trace page:', address);
    await phone.app.open(address).catch((error: Error) => console.log('[trace]', error.message));
  },
});

/**
 * Settles with the answer, or fails after PATIENCE_MS. The request itself isn't stopped; an answer
 * that comes later has no effect, as a promise settles once.
 */
function inTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const timer = phone.timers.after(PATIENCE_MS, () => reject(new Error('The server does not answer')));
    // The timer is cancelled on success and on failure alike, so none is left running.
    answer.then(resolve, reject).finally(() => phone.timers.cancel(timer));
  });
}

/** Other programs leave whole reports beside a conversation's files. */
async function storedReport(root: Nuvra, callId: string, peer: string): Promise<QosReport | null> {
  const { accountId } = root.state;
  // Both names become parts of a directory path, and the peer's comes with the request, so each
  // must pass as a single segment first.
  if (!accountId || !isPathSegment(peer) || !isPathSegment(accountId)) return null;
  try {
    const files = await phone.files.list(`${phone.files.documents}/${accountId}/${peer}/calls`);
    // File names end in the call id as safeCallId writes it, so the same conversion is needed to
    // find one.
    const file = files.find(({ name }) => name.endsWith(`-${safeCallId(callId)}.qos.json`));
    if (!file) return null;
    return readStoredReport(JSON.parse(await phone.files.readText(file.path)));
  } catch {
    // A missing directory, an unreadable file and broken JSON all count as no stored report, and
    // the caller goes on to the server.
    return null;
  }
}

async function freshReport(root: Nuvra, callId: string, request: Tags): Promise<QosReport | null> {
  const { accountId: own, qosServerUrl: url } = root.state;
  if (!url) return null;
  try {
    const server = readServerSummary(await inTime(getQosSummary({ url, callid: callId })));
    // The result at hand is preferred; the disk is read only when there is none.
    const client = clientResults.getQosResult(callId) ?? (await clientResults.loadQosResultFromDisk(callId));
    const direction = textOrEmpty(request['direction']) || null;
    const peer = textOrEmpty(request['uri']);
    // Who called whom follows from the direction. Anything but "incoming", an unknown direction
    // included, counts as a call from this account.
    const [from_uri, to_uri] = direction === 'incoming' ? [peer, own] : [own, peer];
    return {
      call_id: callId,
      date: textOrEmpty(request['startTime']) || server.ended_at || null,
      direction,
      from_uri,
      to_uri,
      local_uri: own,
      remote_uri: peer,
      sip_trace_url: root.buildCallTraceUrl(request),
      server,
      client,
      reconciliation: reconcileQos(callId, server, client),
    };
  } catch (error) {
    console.log(`[qos] openQosSummary live fetch failed for ${callId} -`, (error as Error).message);
    // A server that fails or is too slow gives no report at all, even where this phone has figures
    // of its own.
    return null;
  }
}

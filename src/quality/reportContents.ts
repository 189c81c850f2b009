import type { QosClientResult } from './clientResults';
import { agreementOf, type Reconciliation } from './reconcileQos';
import { type Hop, hasServerData, type QosServerSummary } from './serverSummary';

/** All that is known of one call. */
export interface QosReport {
  call_id?: string;
  date?: string | number | null;
  direction?: string | null;
  from_uri?: string;
  to_uri?: string;
  local_uri?: string;
  remote_uri?: string;
  sip_trace_url?: string;
  server?: QosServerSummary | null;
  client?: QosClientResult | null;
  reconciliation?: Reconciliation | null;
}

export type Cells = readonly (string | number)[];
/** Above the figures of each stretch that the media went. */
export const HOP_TITLES = ['hop', 'sent', 'received', 'lost'];

export const shown = (value: unknown): string | number =>
  typeof value === 'number' || (typeof value === 'string' && value) ? value : '?';
export const withUnit = (value: unknown, unit: string): string => {
  const text = shown(value);
  return text === '?' ? '?' : `${text}${unit}`;
};
const withoutCall = (verdict: string): string => verdict.replace(/^call\s+/i, '');

/** Both layouts say the same, each in its own form. */
export interface ReportContents {
  callId: string | number;
  session: string | null;
  date: string | null;
  parties: [string | number, string | number] | null;
  media: string;
  duration: string;
  device: string | number;
  remote: string | number;
  serverVerdict: string;
  evaluation: string;
  webrtc: Cells[] | null;
  sip: { streams: string; rows: Cells[] } | null;
  clientVerdict: string;
  clientRows: Cells[] | null;
  transport: string[];
  /** Two lines of figures; null without any. */
  figures: string[][] | null;
  losses: { inbound: Cells[]; outbound: Cells[]; findings: string[]; confidence: string | null } | null;
  reconciliation: { rows: Cells[]; isNegative: boolean; verdicts: [string, string][] } | NotPossible;
}

export type NotPossible =
  | 'not possible — neither client nor server data available'
  | 'not possible without client data'
  | 'not possible without server data';

export function contentsOf(report: QosReport, device: string): ReportContents {
  const { call_id, client, date, from_uri, server, to_uri } = report;
  const media = server?.media_types ?? [];
  const label = media.includes('video') ? 'video' : media.join('+') || 'media';
  const leg = server?.legs.webrtc;
  const sip = server?.legs.sip;
  const address = shown(leg?.['client']);
  const gateway = gatewayOf(server);
  const out = `${address} → ${gateway}`;
  const back = `${address} ← ${gateway}`;
  const at = date || server?.ended_at;
  const knowsFigures = client && (client.lossIn ?? client.concealPct ?? client.jbDelayMs) !== undefined;
  return {
    callId: shown(call_id),
    session: server?.nuvra_session_id ? String(server.nuvra_session_id) : null,
    date: at ? dateText(at) : null,
    parties: from_uri || to_uri ? [shown(from_uri), shown(to_uri)] : null,
    media: media.join(', ') || '?',
    duration: withUnit(server?.duration_s, 's'),
    device: shown(server?.user_agents.local || device),
    remote: shown(server?.user_agents.remote),
    serverVerdict: withoutCall(server?.evaluation_text || server?.evaluation || 'n/a'),
    evaluation: String(server?.evaluation ?? '').toLowerCase(),
    webrtc: leg
      ? [
          [label, 'out', shown(leg['packets_client_to_server']), out],
          [label, 'in', shown(leg['packets_server_to_client']), back],
        ]
      : null,
    sip: sip
      ? {
          streams: sip.streams
            .map((one) => `${shown(one['media'])} ${shown(one['remote_ip'])}:${shown(one['remote_port'])}`)
            .join(', '),
          rows: [
            [label, 'out', shown(sip.fields['packets_janus_to_pellax']), sipWay(sip.fields, '→')],
            [label, 'in', shown(sip.fields['packets_pellax_to_janus']), sipWay(sip.fields, '←')],
          ],
        }
      : null,
    clientVerdict: client?.domain ? `${client.domain}${client.reason ? ` — ${client.reason}` : ''}` : 'no data',
    clientRows:
      client?.packetsSent === undefined
        ? null
        : [
            [label, 'out', client.packetsSent, out],
            [label, 'in', shown(client.packetsReceived), back],
          ],
    transport: [
      `ice ${shown(client?.iceState)}`,
      `dtls ${shown(client?.dtlsState)}`,
      `rtt ${withUnit(client?.rttMs, 'ms')}`,
    ],
    figures: knowsFigures
      ? [
          [
            `loss in ${withUnit(client.lossIn, '%')}`,
            `out ${withUnit(client.lossOut, '%')}`,
            `conceal ${withUnit(client.concealPct, '%')}`,
          ],
          [
            `jitter ${withUnit(client.jbDelayMs, 'ms')}`,
            `flushes ${shown(client.jbFlushes)}`,
            `pps ${shown(client.ppsRecv)}`,
          ],
        ]
      : null,
    losses: server?.loss_analysis
      ? {
          inbound: server.loss_analysis.inbound.map((hop) => hopRow(hop, client?.packetsReceived)),
          outbound: server.loss_analysis.outbound.map((hop) => hopRow(hop)),
          findings: server.loss_analysis.findings,
          confidence: server.loss_analysis.confidence.startsWith('low') ? server.loss_analysis.confidence : null,
        }
      : null,
    reconciliation: reconciliationOf(report),
  };
}

const sipWay = (leg: Record<string, unknown>, arrow: string): string =>
  `${shown(leg['janus'])} ${arrow} ${shown(leg['pellax'])}`;

function gatewayOf(server: QosServerSummary | null | undefined): string {
  const leg = server?.legs.webrtc ?? {};
  if (leg['janus']) return String(leg['janus']);
  const sipSide = String(server?.legs.sip?.fields['janus'] ?? '');
  const ip = leg['janus_ip'] || (sipSide.includes(':') ? sipSide.split(':')[0] : '') || 'Janus';
  return `${ip}:${shown(leg['janus_port'])}`;
}

/** Seconds or milliseconds since 1970 are written as a date, always in UTC. */
function dateText(date: string | number): string {
  const time = Number(date);
  if (!Number.isFinite(time) || time <= 0) return String(date);
  const at = new Date(time < 1e12 ? time * 1000 : time);
  return Number.isNaN(at.getTime()) ? String(date) : `${at.toISOString().slice(0, 19).replace('T', ' ')} UTC`;
}

/** What the last hop lacks, this phone knows. */
function hopRow({ hop, lost, received, sent }: Hop, heardHere?: number): Cells {
  const isLast = received === undefined && heardHere !== undefined && /client/i.test(String(hop));
  const arrived = isLast ? heardHere : received;
  const missing = isLast ? (sent === undefined ? undefined : Number(sent) - heardHere) : lost;
  return [shown(hop), shown(sent), shown(arrived), missing === undefined ? '?' : Math.max(0, Number(missing) || 0)];
}

function reconciliationOf({ client, reconciliation, server }: QosReport): ReportContents['reconciliation'] {
  const hasClient =
    !!client && (!!client.domain || client.packetsSent !== undefined || client.packetsReceived !== undefined);
  const hasServer = hasServerData(server);
  if (!hasClient && !hasServer) return 'not possible — neither client nor server data available';
  if (!hasClient) return 'not possible without client data';
  if (!hasServer || !reconciliation) return 'not possible without server data';
  const { client_verdict, downlink, server_verdict, uplink } = reconciliation;
  const { client_sent, lost_client_to_server: lostUp, server_received } = uplink;
  return {
    rows: [
      ['out', shown(client_sent), shown(server_received), shown(lostUp)],
      ['in', shown(downlink.client_received), shown(downlink.server_sent), shown(downlink.lost_server_to_client)],
    ],
    isNegative: lostUp !== null && lostUp < 0,
    verdicts: [
      ['client', client_verdict || '?'],
      ['server', withoutCall(server_verdict) || '?'],
      ['agreement', agreementOf(reconciliation)],
    ],
  };
}

/** For the log that support gets. */
export function qosSummaryLine({ call_id, client, reconciliation, server }: QosReport): string {
  const { downlink, uplink } = reconciliation ?? {};
  const count = (value: number | null | undefined): string => String(value ?? null);
  return [
    `call=${call_id}`,
    `media=${server?.media_types.join('/') || '?'}`,
    `client[sent=${count(uplink?.client_sent)} recv=${count(downlink?.client_received)} verdict=${client?.domain ?? 'n/a'}]`,
    `server[c->s=${count(uplink?.server_received)} s->c=${count(downlink?.server_sent)} verdict=${server?.evaluation ?? 'n/a'}]`,
    `lost[c->s=${count(uplink?.lost_client_to_server)} s->c=${count(downlink?.lost_server_to_client)}]`,
    `agreement=${agreementOf({ agree: reconciliation?.agree ?? null })}`,
  ].join(' ');
}

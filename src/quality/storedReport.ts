import { isRecord, textOrEmpty } from '../foundation/outsideInput';
import type { QosClientResult } from './clientResults';
import type { Reconciliation } from './reconcileQos';
import type { QosReport } from './reportContents';
import { plainOf, readServerSummary, textsIn } from './serverSummary';

/** Other programs write these files: only what a report can show is taken over. Null for what is no report at all. */
export function readStoredReport(given: unknown): QosReport | null {
  if (!isRecord(given)) return null;
  const { client, reconciliation, server } = given;
  return {
    ...textsIn(given, 'call_id', 'direction', 'from_uri', 'to_uri', 'local_uri', 'remote_uri', 'sip_trace_url'),
    ...plainOf({ date: given['date'] }),
    server: isRecord(server) ? readServerSummary(server) : null,
    client: isRecord(client) ? (plainOf(client) as unknown as QosClientResult) : null,
    reconciliation: isRecord(reconciliation) ? reconciliationIn(reconciliation) : null,
  };
}

function reconciliationIn(given: Record<string, unknown>): Reconciliation {
  const [up, down] = [plainOf(given['uplink']), plainOf(given['downlink'])];
  const count = (value: unknown): number | null => (typeof value === 'number' ? value : null);
  return {
    uplink: {
      client_sent: count(up['client_sent']),
      server_received: count(up['server_received']),
      lost_client_to_server: count(up['lost_client_to_server']),
    },
    downlink: {
      server_sent: count(down['server_sent']),
      client_received: count(down['client_received']),
      lost_server_to_client: count(down['lost_server_to_client']),
    },
    client_verdict: textOrEmpty(given['client_verdict']),
    server_verdict: textOrEmpty(given['server_verdict']),
    agree: typeof given['agree'] === 'boolean' ? given['agree'] : null,
  };
}

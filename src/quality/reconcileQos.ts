import type { QosClientResult } from './clientResults';
import { hasServerData, type QosServerSummary } from './serverSummary';

export interface Reconciliation {
  uplink: { client_sent: number | null; server_received: number | null; lost_client_to_server: number | null };
  downlink: { server_sent: number | null; client_received: number | null; lost_server_to_client: number | null };
  client_verdict: string;
  server_verdict: string;
  /** Null when it can't be told. */
  agree: boolean | null;
}

const countOf = (value: unknown): number =>
  typeof value === 'number' ? value : Number.parseInt(typeof value === 'string' ? value : '0', 10) || 0;
const less = (one: number | null, other: number | null): number | null =>
  one === null || other === null ? null : one - other;
const atMost = (count: number | null, limit: number | null): number | null =>
  count === null || limit === null ? count : Math.min(count, limit);

export const agreementOf = ({ agree }: Pick<Reconciliation, 'agree'>): string =>
  agree === null ? 'n/a' : agree ? 'AGREE' : 'DISAGREE';

/** Sets this phone's packets against the server's. What one side doesn't know is null, and nobody has lost it. */
export function reconcileQos(
  callId: string,
  server: QosServerSummary | null,
  client: QosClientResult | null,
): Reconciliation {
  const leg = server?.legs.webrtc;
  const isServerKnown = hasServerData(server);
  const isClientKnown = client?.packetsSent !== undefined;
  const sent = isClientKnown ? countOf(client.packetsSent) : null;
  const serverSent = isServerKnown ? countOf(leg?.['packets_server_to_client']) : null;
  const serverReceived = atMost(isServerKnown ? countOf(leg?.['packets_client_to_server']) : null, sent);
  const received = atMost(isClientKnown ? countOf(client.packetsReceived) : null, serverSent);
  const reconciliation: Reconciliation = {
    uplink: {
      client_sent: sent,
      server_received: serverReceived,
      lost_client_to_server: less(sent, serverReceived),
    },
    downlink: {
      server_sent: serverSent,
      client_received: received,
      lost_server_to_client: less(serverSent, received),
    },
    client_verdict: isClientKnown ? `${client.domain}${client.reason ? ` (${client.reason})` : ''}` : 'no client data',
    server_verdict: server?.evaluation_text || server?.evaluation || 'unknown',
    agree: isClientKnown && isServerKnown ? (client.domain === 'OK') === (server.media_ok === true) : null,
  };
  note(callId, reconciliation);
  return reconciliation;
}

function note(callId: string, { client_verdict, downlink, server_verdict, uplink, agree }: Reconciliation): void {
  const lines = [
    `call ${callId}`,
    `  uplink   client_sent=${uplink.client_sent} server_recv=${uplink.server_received} lost(c->s)=${uplink.lost_client_to_server}`,
    `  downlink server_sent=${downlink.server_sent} client_recv=${downlink.client_received} lost(s->c)=${downlink.lost_server_to_client}`,
    `  client verdict: ${client_verdict}`,
    `  server verdict: ${server_verdict}`,
    `  agreement: ${agreementOf({ agree })}`,
  ];
  for (const line of lines) console.log(`[qos] reconcile ${line}`);
}

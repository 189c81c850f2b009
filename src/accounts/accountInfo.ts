import { type Given, isRecord, listOf, recordOf, textOf, type Unread } from '../foundation/outsideInput';
import type { DeleteRequest, PstnAccount, ServerAccountInfo, ServerCall } from './signingIn/serverConfiguration';

const text = (value: unknown): string | undefined => textOf(value) ?? undefined;
const read = <Value>(value: unknown, reader: (given: Given) => Value): Value | undefined =>
  isRecord(value) ? reader(value) : undefined;

export const readAccountInfo = (given: Unread<ServerAccountInfo>): ServerAccountInfo => ({
  account: text(given.account),
  email: text(given.email),
  owner: read(given.owner, ({ email }) => ({ email: text(email) })),
  allow_delete: given.allow_delete === true,
  groups: listOf(given.groups),
  pstn: read(given.pstn, readPstnAccount),
  call_history: read(given.call_history, ({ placed, received }) => ({
    placed: listOf(placed).flatMap(readCall),
    received: listOf(received).flatMap(readCall),
  })),
  delete_request: read(given.delete_request, readDeleteRequest),
  server: read(given.server, (server) => ({
    melquin_node: text(server['melquin_node']),
    sip_proxy: text(server['sip_proxy']),
  })),
});

/** Without a Call-ID nobody would know it again. */
function readCall(given: unknown): ServerCall[] {
  const call = recordOf(given);
  const [sessionId, remoteParty] = [text(call['sessionId']), text(call['remoteParty'])];
  if (!sessionId || !remoteParty) return [];
  const media = listOf(call['media']).filter((one): one is string => typeof one === 'string');
  return [
    {
      sessionId,
      remoteParty,
      displayName: text(call['displayName']) ?? '',
      startTime: text(call['startTime']) ?? '',
      timezone: text(call['timezone']) ?? '',
      duration: Math.max(0, Math.floor(Number(call['duration'])) || 0),
      media: media.length > 0 ? media : ['audio'],
      fromTag: text(call['fromTag']) ?? '',
      toTag: text(call['toTag']) ?? '',
      proxyIP: text(call['proxyIP']) ?? '',
    },
  ];
}

const readPstnAccount = (given: Unread<PstnAccount>): PstnAccount => ({
  caller_id: textOf(given.caller_id),
  balance: typeof given.balance === 'number' ? given.balance : null,
  currency: textOf(given.currency),
  prepaid: Boolean(given.prepaid),
  enabled: given.enabled !== false,
  today: given.today ?? null,
});

const readDeleteRequest = (given: Unread<DeleteRequest>): DeleteRequest => ({
  client_request_id: text(given.client_request_id),
  client_timestamp: text(given.client_timestamp),
  ip: text(given.ip),
  sip_account: text(given.sip_account),
  expire_date: text(given.expire_date),
  requester_entity: recordOf(given.requester_entity),
});

import type { Given } from '../foundation/outsideInput';
import { phone } from '../platform/phone';
import { readAccountInfo } from './accountInfo';
import { digestRequest, type ServerLogin } from './digestRequest';
import type { ServerAccountInfo } from './signingIn/serverConfiguration';

export const getAccountInfo = async (login: ServerLogin): Promise<ServerAccountInfo> =>
  readAccountInfo(await digestRequest(login));

export const setCallerId = ({ callerId, ...login }: ServerLogin & { callerId: string }): Promise<Given> =>
  digestRequest(login, { action: 'set_caller_id', caller_id: callerId });

export const setSipPassword = ({ newPassword, ...login }: ServerLogin & { newPassword: string }): Promise<Given> =>
  digestRequest(login, { action: 'set_password', new_password: newPassword });

export const setServerEmail = ({ email, ...login }: ServerLogin & { email: string }): Promise<Given> =>
  digestRequest(login, { action: 'set_email', email });

export interface DeletionRequest {
  requesterEntity: Record<string, string>;
  clientRequestId: string;
  clientTimestamp: string;
}

export function requestDeleteAccount({
  requesterEntity,
  clientRequestId,
  clientTimestamp,
  ...login
}: ServerLogin & DeletionRequest): Promise<Given> {
  const known = Object.entries(requesterEntity).flatMap(([name, value]) =>
    value.trim() ? [[name, value.trim()]] : [],
  );
  return digestRequest(login, {
    action: 'request_delete_account',
    ...(known.length > 0 && { requester_entity: JSON.stringify(Object.fromEntries(known)) }),
    client_request_id: clientRequestId,
    client_timestamp: clientTimestamp,
  });
}

/** Without an id, whatever deletion is open. */
export const cancelDeleteAccount = ({
  clientRequestId,
  ...login
}: ServerLogin & { clientRequestId?: string }): Promise<Given> =>
  digestRequest(login, {
    action: 'cancel_delete_account',
    ...(clientRequestId && { client_request_id: clientRequestId }),
  });

export const getSipTrace = ({ callid, ...login }: ServerLogin & { callid: string }): Promise<Given> =>
  digestRequest(login, { action: 'get_sip_trace', callid });

export const getMediaTrace = ({ callid, ...login }: ServerLogin & { callid: string }): Promise<Given> =>
  digestRequest(login, { action: 'get_media_trace', callid });

/** How well a call went, as the server has heard it. */
export async function getQosSummary({ url, callid }: { url: string; callid: string }): Promise<unknown> {
  const address = `${url.replace(/\/+$/, '')}/call/${encodeURIComponent(callid)}/summary`;
  const answer = await phone.http.request(address, { headers: { Accept: 'application/json' } });
  if (answer.status < 200 || answer.status > 299) throw new Error(`qos summary fetch failed: HTTP ${answer.status}`);
  return answer.json();
}

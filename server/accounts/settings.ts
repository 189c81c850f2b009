import type { CallHistory } from '../calls/CallHistory';
import type { CallReports } from '../calls/CallReports';
import type { Pstn } from '../controls/ServerControls';
import { type Endpoint, HttpError, json, readText } from '../http/visit';
import type { Account, Accounts } from './Accounts';
import { Nonces } from './digest';
import { accountOf } from './digestLogin';

/** How long a deletion waits for its confirmation. */
const DELETION_OPEN_MS = 48 * 60 * 60 * 1000;

interface DeleteRequest {
  client_request_id: string | null;
  client_timestamp: string | null;
  ip: string;
  sip_account: string;
  expire_date: string;
  requester_entity: object;
}

/** What an account reads and changes about itself, with its password as the key. */
export function settings(accounts: Accounts, calls: CallHistory, reports: CallReports): Endpoint {
  const nonces = new Nonces();
  return async (visit) => {
    const account = accountOf(visit, accounts, nonces);
    if (visit.method === 'GET') {
      const known = { pstn: accounts.pstnOf(account.address), call_history: calls.of(account.address) };
      return json(informationOf(account, known));
    }
    const form = new URLSearchParams(await readText(visit.request));
    const action = actions.get(form.get('action') ?? '');
    if (!action) throw new HttpError(400, 'Unknown action');
    return json(action({ account, accounts, reports, form, ip: visit.request.socket.remoteAddress ?? '' }));
  };
}

type Action = (change: {
  account: Account;
  accounts: Accounts;
  reports: CallReports;
  form: URLSearchParams;
  ip: string;
}) => object;

const actions = new Map(
  Object.entries<Action>({
    set_caller_id({ account, accounts, form }) {
      const caller_id = form.get('caller_id') ?? '';
      accounts.change(account.address, 'caller_id', caller_id);
      return { ok: true, caller_id };
    },

    set_email({ account, accounts, form }) {
      const email = form.get('email') ?? '';
      accounts.change(account.address, 'email', email);
      return { ok: true, email };
    },

    set_password({ account, accounts, form }) {
      const password = form.get('new_password');
      if (!password) throw new HttpError(400, 'A password is missing');
      accounts.setPassword(account.address, password);
      return { ok: true };
    },

    request_delete_account({ account, accounts, form, ip }) {
      const email = account.email || account.address;
      const request: DeleteRequest = {
        client_request_id: form.get('client_request_id'),
        client_timestamp: form.get('client_timestamp'),
        ip,
        sip_account: account.address,
        expire_date: new Date(Date.now() + DELETION_OPEN_MS).toISOString(),
        requester_entity: { ...entityOf(form), email },
      };
      accounts.change(account.address, 'delete_request', JSON.stringify(request));
      return { email, client_request_id: request.client_request_id };
    },

    cancel_delete_account({ account, accounts, form }) {
      const open = deletionOf(account);
      const asked = form.get('client_request_id');
      if (!open || (asked !== null && asked !== open.client_request_id)) return { changed: false };
      accounts.change(account.address, 'delete_request', null);
      return { changed: true };
    },

    get_sip_trace: ({ form, reports }) => ({ steps: reports.stepsOf(form.get('callid') ?? '') }),
    get_media_trace: ({ form, reports }) => reports.summaryOf(form.get('callid') ?? ''),
  }),
);

function informationOf(account: Account, { call_history, pstn }: { call_history: object; pstn: Pstn }): object {
  return {
    account: account.address,
    email: account.email,
    owner: { email: account.email },
    allow_delete: true,
    pstn: { caller_id: account.caller_id, ...pstn },
    call_history,
    delete_request: deletionOf(account) ?? undefined,
    server: { melquin_node: 'localhost', sip_proxy: 'localhost' },
  };
}

function deletionOf({ delete_request }: Account): DeleteRequest | null {
  const request = delete_request && (JSON.parse(delete_request) as DeleteRequest);
  return request && Date.parse(request.expire_date) > Date.now() ? request : null;
}

function entityOf(form: URLSearchParams): object {
  try {
    const entity: unknown = JSON.parse(form.get('requester_entity') ?? '{}');
    return typeof entity === 'object' && entity !== null ? entity : {};
  } catch {
    throw new HttpError(400, 'requester_entity is no JSON');
  }
}

// @vitest-environment node
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { RawClient } from '../testing/RawClient';
import { ALICE, town } from '../testing/town';

const place = town();
const md5 = (text: string): string => createHash('md5').update(text).digest('hex');
const getJson = async (url: string): Promise<Record<string, unknown>> =>
  (await (await fetch(url)).json()) as Record<string, unknown>;

interface Configuration {
  wsServer: string;
  enrollmentUrl: string;
  serverSettingsUrl: string;
}

async function discover(domain: string): Promise<Configuration> {
  const { Answer } = await getJson(`${place.server.url}/resolve?name=_nuvraserver.${domain}&type=TXT`);
  const [{ data }] = Answer as [{ data: string }];
  return (await getJson(JSON.parse(data) as string)) as unknown as Configuration;
}

/** Asks as the app does: once without a login, then with the answer to the challenge. */
async function askSettings(account: string, password: string, form?: Record<string, string>): Promise<Response> {
  const [user, realm = ''] = account.split('@');
  const { serverSettingsUrl } = await discover(realm);
  const url = new URL(`${serverSettingsUrl}?realm=${realm}`);
  const options = form ? { method: 'POST', body: new URLSearchParams(form) } : { method: 'GET' };

  const { status, headers } = await fetch(url, options);
  expect(status).toBe(401);
  const nonce = /nonce="(\w+)"/.exec(headers.get('www-authenticate') ?? '')?.[1];
  const uri = url.pathname + url.search;
  const secret = md5(`${user}:${realm}:${password}`);
  const response = md5(`${secret}:${nonce}:00000001:abc:auth:${md5(`${options.method}:${uri}`)}`);
  const authorization =
    `Digest username="${user}", realm="${realm}", nonce="${nonce}", uri="${uri}", ` +
    `algorithm=MD5, qop=auth, nc=00000001, cnonce="abc", response="${response}"`;
  const answer = await fetch(url, { ...options, headers: { Authorization: authorization } });
  const again = await fetch(url, { ...options, headers: { Authorization: authorization } });
  expect(again.status).toBe(401);
  return answer;
}

test('each domain leads to its configuration, and both to one server', async () => {
  for (const domain of ['alpha.test', 'beta.test']) {
    expect(await discover(domain)).toMatchObject({ defaultDomain: domain, wsServer: place.server.wsServer });
  }
  expect(await getJson(`${place.server.url}/dnslookup.php?name=_nuvraserver.other.test&type=TXT`)).not.toHaveProperty(
    'Answer',
  );
});

test('a new user gets an account once, and can sign in', async () => {
  const { enrollmentUrl } = await discover('beta.test');
  const enrol = async (username: string): Promise<unknown> => {
    const form = { username, password: 'secret', phoneNumber: '', display_name: username, email: 'e@example.org' };
    const answer = await fetch(enrollmentUrl, { method: 'POST', body: new URLSearchParams(form) });
    expect(answer.status).toBe(200);
    return answer.json();
  };
  expect(await enrol('erin')).toEqual({ success: true, sip_address: 'erin@beta.test' });
  expect(await enrol('erin')).toEqual({ error: 'user_exists' });
  expect(await enrol("o'hara; drop")).toHaveProperty('error_message');
  expect(await enrol('06-12_345678')).toEqual({ error_message: 'A telephone number is no user name' });
  await RawClient.signIn(place.server, 'erin@beta.test');
});

test('an account reads and changes its settings with its password', async () => {
  expect((await askSettings(ALICE, 'wrong')).status).toBe(401);
  const change = async (form: Record<string, string>): Promise<unknown> =>
    (await askSettings(ALICE, 'secret', form)).json();

  expect(await change({ action: 'set_email', email: 'a@example.org' })).toEqual({ ok: true, email: 'a@example.org' });
  expect(await change({ action: 'set_caller_id', caller_id: '0031201234567' })).toMatchObject({ ok: true });
  const request = { client_request_id: 'r1', requester_entity: '{"platform":"ios"}' };
  expect(await change({ action: 'request_delete_account', ...request })).toEqual({
    email: 'a@example.org',
    client_request_id: 'r1',
  });
  expect(await (await askSettings(ALICE, 'secret')).json()).toMatchObject({
    account: ALICE,
    email: 'a@example.org',
    pstn: { caller_id: '0031201234567' },
    delete_request: { client_request_id: 'r1', requester_entity: { platform: 'ios', email: 'a@example.org' } },
  });
  expect(await change({ action: 'cancel_delete_account', client_request_id: 'r0' })).toEqual({ changed: false });
  expect(await change({ action: 'cancel_delete_account', client_request_id: 'r1' })).toEqual({ changed: true });
  expect((await askSettings(ALICE, 'secret', { action: 'constructor' })).status).toBe(400);

  expect(await change({ action: 'set_password', new_password: 'Better1' })).toEqual({ ok: true });
  expect((await askSettings(ALICE, 'secret')).status).toBe(401);
  await (await RawClient.connect(place.server, 'alice')).register('Better1');
});

test('how a call went can be read afterwards', async () => {
  const alice = await place.signIn('alice');
  const call = { account: ALICE, call: 'c1', target: 'nobody@alpha.test', sdp: 'm=audio 9', headers: [] };
  const { call_id: callid } = await alice.ask('account-call', call);
  await alice.hears('call-state-changed');
  const trace = await askSettings(ALICE, 'secret', { action: 'get_sip_trace', callid });
  expect(await trace.json()).toMatchObject({ steps: [{ what: 'INVITE' }, { what: '404', reason: 'Not Found' }] });
  expect((await askSettings(ALICE, 'secret', { action: 'get_media_trace', callid })).status).toBe(404);
});

test('a page of another origin may ask, and read the challenge', async () => {
  const { headers, status } = await fetch(`${place.server.url}/settings?realm=alpha.test`, { method: 'OPTIONS' });
  expect(status).toBe(204);
  expect(headers.get('access-control-allow-origin')).toBe('*');
  expect(headers.get('access-control-allow-headers')).toMatch(/Authorization, Content-Type/);
  expect(headers.get('access-control-expose-headers')).toBe('WWW-Authenticate');
});

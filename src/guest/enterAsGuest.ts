import type { Belongings } from '../foundation/belongings';
import { createConnection } from '../nuvrartc';
import type { Account, Connection } from '../nuvrartc/types';
import { phone } from '../platform/phone';

const ENTERS_WITHIN_MS = 15_000;

/** The server lets somebody in for one call, or one room. */
export async function enterAsGuest(target: string, name: string, owned: Belongings): Promise<Account> {
  const { configurationServer, gateway } = phone.deployment;
  const body = JSON.stringify({ target, name });
  const answer = await phone.http.request(`${configurationServer}/guest`, { method: 'POST', body });
  if (answer.status !== 200) throw new Error('404');
  const login = answer.json() as { account: string; password: string };
  const connection = createConnection({ server: `${gateway}/ws` });
  owned.add(() => connection.close());
  return registered(connection, { ...login, displayName: name }, owned);
}

function registered(
  connection: Connection,
  login: { account: string; password: string; displayName: string },
  owned: Belongings,
): Promise<Account> {
  return new Promise((done, failed) => {
    owned.after(ENTERS_WITHIN_MS, () => failed(new Error('The server does not answer. Please try again later.')));
    const deviceId = phone.crypto.uuid();
    const options = { ...login, deviceId, deviceName: 'Web browser', incomingHeaderPrefixes: ['X-'] };
    connection.addAccount(options, (error, account) => {
      if (error || !account) return failed(error ?? new Error('No account'));
      account.on('registrationStateChanged', (_, state, { reason }) => {
        if (state === 'registered') done(account);
        if (state === 'failed') failed(new Error(reason));
      });
      account.register();
    });
  });
}

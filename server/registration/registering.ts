import { randomBytes } from 'node:crypto';
import { type Arguments, loginResponse } from '../../src/nuvrartc/wire';
import type { Account, Accounts } from '../accounts/Accounts';
import { isSameProof, md5 } from '../accounts/digest';
import type { Calls } from '../calls/Calls';
import type { Line } from '../connections/Line';
import { noAnswer, Refused, type Requests } from '../connections/requests';
import type { Device, Switchboard } from '../connections/Switchboard';
import type { VideoRooms } from '../conference/VideoRooms';
import type { Disturbances } from '../controls/Disturbances';
import type { Reports } from '../dispositions/Reports';
import type { TransferTokens } from '../files/TransferTokens';
import type { Guests } from '../guests/Guests';
import type { Pushes } from '../push/Pushes';
import type { PushTokens } from '../push/PushTokens';
import type { Devices } from './Devices';

type Registering =
  | 'account-register'
  | 'account-unregister'
  | 'account-set-device-token'
  | 'connection-remove-account'
  | 'connection-ping';

export const registering = (rooms: {
  accounts: Accounts;
  guests: Guests;
  devices: Devices;
  switchboard: Switchboard;
  reports: Reports;
  tokens: TransferTokens;
  disturbances: Disturbances;
  conferences: VideoRooms;
  calls: Calls;
  pushTokens: PushTokens;
  pushes: Pushes;
}): Pick<Requests, Registering> => ({
  'connection-ping': () => ({}),

  'account-register': (given, line, afterwards) => {
    if (!given.login) {
      const wish = rooms.disturbances.registrations.take((one) => (one.account ?? given.account) === given.account);
      if (wish) return refuse(wish.reason);
      const nonce = randomBytes(16).toString('hex');
      line.nonces.set(given.account, nonce);
      return { nonce };
    }
    const guest = rooms.guests.find(given.account);
    const account = guest ?? rooms.accounts.find(given.account);
    if (!account || !provesPassword(given.login, account, line)) throw new Refused('904 Wrong account or password');

    const displayName = guest?.display_name ?? (given.display_name || account.display_name);
    const device: Device = { account: account.address, id: given.device_id, displayName, line };
    if (displayName !== account.display_name) rooms.accounts.change(account.address, 'display_name', displayName);
    if (!guest) rooms.devices.remember(device);
    const isHere = line.devices.get(account.address)?.id === device.id; // with a new name, and has missed nothing
    rooms.switchboard.connect(device);
    const held = given.calls ?? [];
    afterwards(() => {
      if (isHere) return;
      rooms.calls.returned(device, held);
      rooms.reports.catchUp(device);
      rooms.conferences.back(device, held);
    });
    const calls = rooms.calls.known(device, held);
    return guest ? { calls } : { transfer_token: rooms.tokens.of(device), calls }; // guests send no files
  },

  'connection-remove-account': ({ account }, line) => {
    const device = line.devices.get(account);
    if (device) rooms.switchboard.disconnect(device);
    return {};
  },

  'account-unregister': (_given, device) => {
    rooms.pushTokens.forget(device);
    rooms.pushes.forget(device);
    rooms.tokens.revoke(device);
    rooms.conferences.signedOut(device);
    rooms.switchboard.disconnect(device);
    return {};
  },

  'account-set-device-token': ({ token, platform }, device) => {
    rooms.pushTokens.set(device, token, platform);
    rooms.pushes.ringAlso(device);
    return {};
  },
});

function refuse(reason: string | undefined): typeof noAnswer {
  if (reason === undefined) return noAnswer;
  throw new Refused(reason);
}

type Login = NonNullable<Arguments['account-register']['login']>;

function provesPassword({ nonce, client_nonce, response }: Login, account: Account, line: Line): boolean {
  const asked = line.nonces.get(account.address);
  line.nonces.delete(account.address);
  const proof = { account: account.address, passwordHash: account.password_hash, nonce, clientNonce: client_nonce };
  return nonce === asked && isSameProof(response, loginResponse(md5, proof));
}

import { randomUUID } from 'node:crypto';
import { RawClient } from '../../server/testing/RawClient';
import type { Handset } from './Handset';
import type { Town } from './openTown';
import { PASSWORD } from './people';

/** Somebody who has an account and no phone, and may send the server anything. */
export async function stranger({ server }: Town, address: string): Promise<RawClient> {
  await server.controls.seedAccount({ address, password: PASSWORD });
  const client = await RawClient.connect(server, address);
  await client.register(PASSWORD);
  return client;
}

/** Answers the id of the call. */
export async function ring(by: RawClient, { address: target }: Handset): Promise<string> {
  const call = randomUUID();
  await by.ask('account-call', { account: by.account, call, target, sdp: 'v=0', headers: [] });
  return call;
}

import { expect, onTestFinished } from 'vitest';
import type { PhoneOptions } from '../../phone/PhoneOptions';
import { deploymentFor } from '../../scripts/deployment';
import type { LocalServer } from '../../server';
import { memoryPhone } from '../memoryPhone';
import { Handset } from './Handset';
import { addressOf, keysOf, type Name, PASSWORD } from './people';
import { serverWithPeople } from './serverWithPeople';

export interface TownOptions {
  /** Who has never had a key pair: their first phone makes one, which takes seconds. */
  withoutKeys?: Name[];
  /** The server keeps contacts too. Each first sign-in takes longer then. */
  addressBook?: boolean;
}

interface PhoneChoice extends Omit<Partial<PhoneOptions>, 'name'> {
  /** Another name is another phone. */
  phone?: string;
}

export interface Town {
  readonly server: LocalServer;
  /** With the app open, and nobody signed in. */
  newPhone(owner: Name, choice?: PhoneChoice): Promise<Handset>;
  /** `isNew`: the phone has never seen its owner's keys; without it, it has them already. */
  signIn(name: Name, choice?: PhoneChoice & { isNew?: boolean }): Promise<Handset>;
}

export async function openTown({ addressBook = false, withoutKeys = [] }: TownOptions = {}): Promise<Town> {
  const server = await serverWithPeople(withoutKeys, addressBook);
  const handsets: Handset[] = [];
  onTestFinished(() => {
    for (const handset of handsets) handset.close();
  });

  async function newPhone(owner: Name, { phone = 'phone', ...options }: PhoneChoice = {}): Promise<Handset> {
    const defaultDomain = addressOf(owner).split('@')[1]!;
    const deployment = { ...deploymentFor(server), defaultDomain, conferenceDomain: `conference.${defaultDomain}` };
    const body = memoryPhone(`${owner}'s ${phone}`, { deployment, ...options });
    const handset = new Handset(owner, body);
    handsets.push(handset);
    await handset.open();
    await expect.poll(() => handset.nuvra.state.NuvraServerDiscoveryResult, { interval: 5 }).toBe('ready');
    return handset;
  }

  const signIn: Town['signIn'] = async (name, { isNew = false, ...choice } = {}) => {
    const handset = await newPhone(name, choice);
    if (!isNew && !withoutKeys.includes(name)) await storeKeys(handset);
    await handset.nuvra.handleSignIn(handset.address, PASSWORD);
    await handset.registered();
    return handset;
  };
  return { server, newPhone, signIn };
}

/** As if the phone had been signed in before. */
async function storeKeys({ nuvra, owner, address }: Handset): Promise<void> {
  const keys = keysOf(owner);
  await nuvra.ExecuteQuery('insert into accounts (account, public_key, private_key) values (?, ?, ?)', [
    address,
    keys.public,
    keys.private,
  ]);
}

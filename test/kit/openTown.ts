import { expect, onTestFinished } from 'vitest';
import type { PhoneBody } from '../../phone/PhoneBody';
import type { PhoneOptions } from '../../phone/PhoneOptions';
import { passwordConfig } from '../../phone/run/pgpEngine';
import { deploymentFor } from '../../scripts/deployment';
import type { LocalServer } from '../../server';
import { memoryPhone } from '../memoryPhone';
import { Handset } from './Handset';
import { leaveSignedIn } from './leaveSignedIn';
import { addressOf, type Name, PASSWORD } from './people';
import { serverWithPeople } from './serverWithPeople';

/** Each key that a password closes would stop all phones of a test for half a second, and for long on a busy computer. */
passwordConfig.s2kIterationCountByte = 0;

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
  /** The phone was used before: the app signs in by itself when it starts. `isNew`: it has never seen its owner. */
  signIn(name: Name, choice?: PhoneChoice & { isNew?: boolean }): Promise<Handset>;
}

export async function openTown({ addressBook = false, withoutKeys = [] }: TownOptions = {}): Promise<Town> {
  const server = await serverWithPeople(withoutKeys, addressBook);
  const handsets: Handset[] = [];
  onTestFinished(() => {
    for (const handset of handsets) handset.putAway();
  });

  async function newPhone(
    owner: Name,
    { phone = 'phone', ...options }: PhoneChoice = {},
    prepare?: (body: PhoneBody) => Promise<void>,
  ): Promise<Handset> {
    const defaultDomain = addressOf(owner).split('@')[1]!;
    const deployment = { ...deploymentFor(server), defaultDomain, conferenceDomain: `conference.${defaultDomain}` };
    const launch = (): void => void handset.open();
    const body = memoryPhone(`${owner}'s ${phone}`, { deployment, launch, ...options });
    const handset: Handset = new Handset(owner, body);
    handsets.push(handset);
    await prepare?.(body);
    await handset.open();
    await expect.poll(() => handset.nuvra.state.NuvraServerDiscoveryResult, { interval: 5 }).toBe('ready');
    return handset;
  }

  const signIn: Town['signIn'] = async (name, { isNew = false, ...choice } = {}) => {
    const isFirstTime = isNew || withoutKeys.includes(name);
    const handset = await newPhone(name, choice, isFirstTime ? undefined : (body) => leaveSignedIn(body, name));
    if (isFirstTime) await handset.nuvra.handleSignIn(handset.address, PASSWORD);
    await handset.registered();
    return handset;
  };
  return { server, newPhone: (owner, choice) => newPhone(owner, choice), signIn };
}

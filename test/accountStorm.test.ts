import { isDeepStrictEqual } from 'node:util';
import { expect, test } from 'vitest';
import { FILE } from '../src/foundation/contentTypes';
import { addressOf, type Handset, type Name, openTown, PASSWORD, say } from './kit';

const STORM_MS = 8000;
const BOB = addressOf('bob');
const names: Name[] = ['alice', 'carol', 'dora'];

/** The same storm for the same seed, as far as the server plays along. */
function dice(seed: number): (sides: number) => number {
  let state = seed;
  return (sides) => {
    state = (state * 1103515245 + 12345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * sides);
  };
}

/** What the folders keep of an account, whatever it is, where that differs from its first value. */
async function leftBehind({ nuvra }: Handset): Promise<Record<string, unknown>> {
  const { fieldsOfAccount } = await import('../src/core/fields');
  const { stateOfAccount } = await import('../src/core/state');
  const differences = (kept: object, first: object): [string, unknown][] =>
    Object.entries(first)
      .map(([name, value]) => [name, value, kept[name as never]] as const)
      .filter(([, value, present]) => !isDeepStrictEqual(present, value))
      .map(([name, , present]) => [name, present]);
  return Object.fromEntries([...differences(nuvra, fieldsOfAccount()), ...differences(nuvra.state, stateOfAccount())]);
}

/** Something of everything that an account has underway. */
async function stir({ nuvra, platform }: Handset, what: string): Promise<void> {
  nuvra.selectChatContact(BOB);
  void say({ nuvra }, BOB, what);
  void nuvra.generateKeysIfNecessary();
  void nuvra.refetchMessages(1);
  const uri = `${platform.files.caches}/${what}`;
  await platform.files.writeBytes(uri, new Uint8Array(50_000));
  const file = await nuvra.file2ChatMessage({ uri, fileName: 'photo.bin' }, BOB);
  if (file) await nuvra.sendMessage(BOB, file, FILE);
}

test('whoever signs out leaves nothing in memory for the next account, whatever was underway', async () => {
  const seed = Date.now() % 1_000_000;
  const roll = dice(seed);
  const town = await openTown({ addressBook: true });
  const bob = await town.signIn('bob');
  const phone = await town.signIn('alice');
  const pause = (most: number): Promise<void> => new Promise((over) => setTimeout(over, roll(most)));

  const end = Date.now() + STORM_MS;
  for (let round = 0; Date.now() < end; round += 1) {
    const next = names[roll(names.length)]!;
    void say(bob, addressOf(next), `To ${next}, ${round}`);
    const isSwitch = phone.nuvra.state.accountId !== '';
    void (isSwitch
      ? phone.nuvra.switchAccount(addressOf(next), PASSWORD)
      : phone.nuvra.handleSignIn(addressOf(next), PASSWORD));
    await pause(2000);
    if (phone.nuvra.state.accountId) stir(phone, `${next}, ${round}`).catch(() => undefined);
    await pause(500);
    if (roll(3) === 0) continue; // another account takes over without a pause
    phone.nuvra.logout();
    await pause(400);
    expect(await leftBehind(phone), `seed ${seed}, round ${round}, ${next}`).toEqual({});
  }
});

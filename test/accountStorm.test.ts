import { isDeepStrictEqual } from 'node:util';
import { expect, test } from 'vitest';
import { FILE } from '../src/foundation/contentTypes';
import { rowsOf } from '../src/foundation/database';
import type { Phone } from '../src/platform/phone';
import { addressOf, type Handset, type Name, openTown, PASSWORD, say, type Town } from './kit';
import { HOME, TWO_HOURS, walkTo } from './places';

/** More of them for whoever changes how accounts take turns. */
const CHANGES = Number(process.env['CHANGES'] ?? 6);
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

/** The waits that are running on a phone. */
function watchTimers({ timers }: Phone): () => string[] {
  const running = new Map<number, string>();
  const { after, cancel, every } = timers;
  Object.assign(timers, {
    every(ms: number, run: () => void) {
      const id = every(ms, run);
      running.set(id, `every ${ms} ms`);
      return id;
    },
    after(ms: number, run: () => void) {
      const id = after(ms, () => {
        running.delete(id);
        run();
      });
      running.set(id, `after ${ms} ms`);
      return id;
    },
    cancel(id: number) {
      running.delete(id);
      cancel(id);
    },
  });
  return () => [...running.values()].sort();
}

/** What the folders keep of an account, whatever it is, where that differs from its first value. */
async function leftBehind({ nuvra }: Handset): Promise<Record<string, unknown>> {
  const { fieldsOfAccount } = await import('../src/core/fields');
  const { stateOfAccount } = await import('../src/core/state');
  const ofSigningOut = ['signOut', '_signInTry'];
  const differences = (kept: object, first: object): [string, unknown][] =>
    Object.entries(first)
      .map(([name, value]) => [name, value, kept[name as never]] as const)
      .filter(([name, value, present]) => !ofSigningOut.includes(name) && !isDeepStrictEqual(present, value))
      .map(([name, , present]) => [name, present]);
  return Object.fromEntries([...differences(nuvra, fieldsOfAccount()), ...differences(nuvra.state, stateOfAccount())]);
}

/** Something of everything that an account may have underway. Each text says whose it is. */
const doings: ((phone: Handset, what: string) => unknown)[] = [
  (phone, what) => say(phone, BOB, what),
  async ({ nuvra, platform }, what) => {
    const uri = `${platform.files.caches}/${what}`;
    await platform.files.writeBytes(uri, new Uint8Array(50_000));
    const file = await nuvra.file2ChatMessage({ uri, fileName: `${what}.bin` }, BOB);
    if (file) await nuvra.sendMessage(BOB, file, FILE);
  },
  ({ nuvra }) => nuvra.callKeepStartCall('echo@alpha.test', { audio: true, video: false, skipCountdown: true }),
  async ({ nuvra }) => {
    await nuvra.setAccountSetting('disclaimers.locationPolicy', true);
    nuvra._locationEngine.showShareLocationModal();
    await nuvra._locationEngine.onShareLocationConfirmed(TWO_HOURS);
  },
  ({ nuvra }) => nuvra.backupMessages(),
  ({ nuvra }) => nuvra.refetchMessages(1),
];

const signedIn = ({ nuvra }: Handset): string => nuvra.state.accountId.split('@')[0]!;

/** Whether the server brings to any phone what is sent to somebody. */
async function isReached({ server }: Town, receiver: string): Promise<boolean> {
  const message = { sender: BOB, receiver, contentType: 'text/plain', content: 'Are you there?' };
  const id = await server.controls.injectMessage(message);
  const frames = await server.controls.relayLog();
  return frames.some(({ direction, frame }) => direction === 'to client' && JSON.stringify(frame).includes(id));
}

test('three accounts take turns on one phone, whatever is underway: nobody sees anything of the others, and nothing goes on', async () => {
  const seed = Date.now() % 1_000_000;
  const roll = dice(seed);
  const town = await openTown({ addressBook: true });
  const bob = await town.signIn('bob');
  const phone = await town.newPhone('alice', { permissions: 'granted' });
  walkTo(phone, HOME);
  await expect.poll(() => phone.nuvra._watchesNetwork).toBe(true); // the last step of the start
  const running = watchTimers(phone.platform);
  const pause = (most: number): Promise<void> => new Promise((over) => setTimeout(over, roll(most)));

  for (let round = 0; round < CHANGES; round += 1) {
    const next = names[roll(names.length)]!;
    const where = `seed ${seed}, round ${round}, ${next}`;
    void say(bob, addressOf(next), `${next}, ${round}`);
    const isSwitch = phone.nuvra.state.accountId !== '';
    void (isSwitch
      ? phone.nuvra.switchAccount(addressOf(next), PASSWORD)
      : phone.nuvra.handleSignIn(addressOf(next), PASSWORD));
    await pause(2500);
    const { nuvra } = phone;
    const writer = signedIn(phone); // still the one before, until others know that their place is shared no longer
    if (writer) {
      nuvra.selectChatContact(BOB);
      for (let count = roll(4); count > 0; count -= 1)
        void Promise.resolve(doings[roll(doings.length)]!(phone, `${writer}, ${round}`)).catch(() => undefined);
    }
    await pause(1000);
    const shown = phone.nuvra.state.contactMessages.filter(({ system }) => !system).map(({ text }) => text ?? '');
    const owner = signedIn(phone);
    expect(
      shown.filter((text) => names.some((name) => name !== owner && text.includes(`${name}, `))),
      where,
    ).toEqual([]);
    if (roll(3) === 0) continue; // another account takes over without a pause
    phone.nuvra.logout();
    await expect.poll(() => phone.nuvra.state.accountId).toBe('');
    await pause(400);
    expect(await leftBehind(phone), where).toEqual({});
  }

  phone.nuvra.logout();
  await phone.shows('Sign in to continue');
  await expect.poll(() => phone.phone.view().inUse).toEqual({ camera: false, microphone: false });
  expect(phone.phone.view()).toMatchObject({ calls: [], isFollowed: false });
  await expect.poll(running, { timeout: 30_000, message: `seed ${seed}` }).toEqual([]);
  for (const name of names) expect(await isReached(town, addressOf(name)), name).toBe(false);
  expect(phone.nuvra.state.connection?.state).toBe('ready');
  const rows = await phone.nuvra.ExecuteQuery(
    'select account, from_uri, to_uri, content from messages where account not in (from_uri, to_uri)',
  );
  expect(rowsOf(rows)).toEqual([]);
});

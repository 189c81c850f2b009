import { beforeEach, expect, test, vi } from 'vitest';
import { ordinaryTimers } from '../../../phone/run/timers';
import type { PictureChange, ServerContact, ServerPicture } from '../../nuvrartc/types';
import { type Phone, usePhone } from '../../platform/phone';
import { AvatarStore } from './AvatarStore';
import type { PictureFiles } from './PictureFolder';
import type { AvatarChoice, AvatarConflictItem, AvatarContact } from './types';
import { extensionFor, parseStorageChanged, sourceHash, validName } from './pictureNames';

const ALICE = 'alice@alpha.test';
const FOLDER = '/account_storage/alice_at_alpha_test/avatars';
const OWN = 'own-device';

/** What the phone keeps while apps come and go. */
let disk: Map<string, string>;
const files: PictureFiles = {
  names: async (folder) =>
    [...disk.keys()].filter((path) => path.startsWith(`${folder}/`)).map((path) => path.slice(folder.length + 1)),
  makeFolder: async () => undefined,
  move: async (from, to) => void (disk.set(to, disk.get(from)!), disk.delete(from)),
  readBase64: async (path) => disk.get(path) ?? Promise.reject(new Error('No such file')),
  readText: async (path) => disk.get(path) ?? Promise.reject(new Error('No such file')),
  remove: async (path) => void disk.delete(path),
  writeBase64: async (path, data) => void disk.set(path, data),
  writeText: async (path, text) => void disk.set(path, text),
};

beforeEach(() => {
  disk = new Map();
  usePhone({ timers: ordinaryTimers(new AbortController().signal) } as unknown as Phone);
});

const contact = (id: string, photo = ''): AvatarContact => ({
  id,
  remote_id: `s-${id}`,
  name: id,
  uri: `${id}@alpha.test`,
  photo,
});

/** A run of the app whose server does what the test says. */
class App {
  readonly store = new AvatarStore(() => ({ files, rootDir: '/account_storage' }));
  readonly sent: [id: string, picture: PictureChange][] = [];
  readonly asked: string[][] = [];
  people = ['bob', 'carol', 'dan'].map((id) => contact(id));
  /** Of the server. */
  pictures = new Map<string, string>();
  answer: (choice: AvatarChoice) => void = () => undefined;
  sends: () => Promise<boolean> = async () => true;
  isPhonebookRead = false;
  readonly refetch = vi.fn();
  readonly notifyUser = vi.fn();

  constructor() {
    this.store.deviceId = OWN;
    this.store.configure({
      contacts: () => this.people,
      sendAvatar: (id, picture) => {
        this.sent.push([id, picture]);
        return this.sends();
      },
      refetch: this.refetch,
      notifyUser: this.notifyUser,
      canAsk: () => true,
      readPhoto: async (photo) => photo,
      encodePhoto: (photo) => `small ${photo}`,
      phonebookReady: () => this.isPhonebookRead,
      askConflicts: (items: readonly AvatarConflictItem[]) => {
        this.asked.push(items.map(({ name }) => name));
        return new Promise((decided) => void (this.answer = decided));
      },
    });
  }

  /** The address book has come, and then the pictures that this phone lacks. */
  async sync(): Promise<void> {
    const described = (id: string): Pick<ServerContact, 'avatar'> =>
      this.pictures.has(id) ? { avatar: { etag: this.pictures.get(id)!, modified: 1 } } : {};
    const book = this.people.map(({ remote_id: id }) => ({ id, ...described(id) }));
    await this.store.onSettled(book);
    await this.bring(...this.pictures.keys());
  }

  bring(...ids: string[]): Promise<void> {
    return this.store.applyAvatars(
      ids.map((id): ServerPicture => {
        const etag = this.pictures.get(id)!;
        return { id, avatar: { etag, modified: 1, device_id: 'other' }, data: `picture ${etag}` };
      }),
    );
  }

  confirm(id: string, etag: string): Promise<void> {
    const [, picture] = this.sent.findLast(([one]) => one === id)!;
    const data = 'data' in picture ? picture.data : '';
    return this.store.applyAvatars([{ id, avatar: { etag, device_id: OWN }, data }]);
  }

  shown(id: string): string | null {
    const file = this.store.photoFor(this.people.find((one) => one.id === id));
    return file && (disk.get(file.replace('file://', '')) ?? 'a missing file');
  }
}

async function start(): Promise<App> {
  const app = new App();
  await app.store.setAccount(ALICE, true);
  return app;
}

test('the phone book of a new phone replaces nothing unasked, and whoever turns up later is asked about next', async () => {
  const app = await start();
  app.pictures = new Map([
    ['s-bob', 'b1'],
    ['s-carol', 'c1'],
  ]);
  await app.sync(); // before the phone book may be read
  app.people = [contact('bob', 'photo of bob'), contact('carol'), contact('dan', 'photo of dan')];
  app.isPhonebookRead = true;
  await app.store.phonebookChanged();
  await expect.poll(() => app.asked).toEqual([['bob']]);
  await expect.poll(() => app.sent.map(([id]) => id)).toEqual(['s-dan']); // has none on the server

  app.people = [contact('bob', 'photo of bob'), contact('carol', 'photo of carol'), contact('dan', 'photo of dan')];
  await app.store.phonebookChanged(); // while the question is open
  expect([app.shown('bob'), app.shown('carol')]).toEqual(['picture b1', 'picture c1']);
  app.answer({ 's-bob': 'server' });
  await expect.poll(() => app.asked).toEqual([['bob'], ['carol']]);
  app.answer({ 's-carol': 'local' });
  await expect.poll(() => app.sent.at(-1)).toMatchObject(['s-carol', { data: 'small photo of carol' }]);
  expect(app.sent).toHaveLength(2);
  expect([app.shown('bob'), app.shown('carol')]).toEqual(['picture b1', 'small photo of carol']);
});

test('a phone book that is read while hundreds of pictures are still being written replaces none of them', async () => {
  const app = await start();
  await app.store.onSettled([{ id: 's-bob', avatar: { etag: 'b1', modified: 1 } }]);
  app.pictures.set('s-bob', 'b1');
  let write = (): void => undefined;
  const slow = vi.spyOn(files, 'writeBase64').mockImplementationOnce(async (path, data) => {
    await new Promise<void>((go) => void (write = go));
    disk.set(path, data);
  });
  const arrival = app.bring('s-bob');
  await expect.poll(() => slow.mock.calls).toHaveLength(1);
  app.people = [contact('bob', 'photo of bob')];
  app.isPhonebookRead = true;
  await app.store.phonebookChanged();
  await app.store.phonebookChanged();
  write();
  await arrival;
  await expect.poll(() => app.asked).toEqual([['bob']]);
  expect(app.sent).toEqual([]);
  slow.mockRestore();
});

test('a silent server holds up neither what arrives nor what the user chooses', async () => {
  const app = await start();
  await app.sync();
  app.sends = () => new Promise(() => undefined);
  await app.store.setPicture(app.people[0]!, 'first');
  await expect.poll(() => app.sent).toHaveLength(1);
  await app.store.setPicture(app.people[1]!, 'second');
  app.pictures.set('s-dan', 'd1');
  await app.bring('s-dan');
  expect(['bob', 'carol', 'dan'].map((id) => app.shown(id))).toEqual(['first', 'second', 'picture d1']);

  const next = await start(); // the app was killed
  expect(['bob', 'carol', 'dan'].map((id) => next.shown(id))).toEqual(['first', 'second', 'picture d1']);
  await next.sync();
  await expect.poll(() => next.sent.map(([id]) => id)).toEqual(['s-bob', 's-carol']);
});

test('a picture that was replaced while it was on its way goes out once more', async () => {
  const app = await start();
  await app.sync();
  await app.store.setPicture(app.people[0]!, 'old');
  await expect.poll(() => app.sent).toHaveLength(1);
  await app.store.setPicture(app.people[0]!, 'new');
  await app.confirm('s-bob', 'e1');
  expect(app.shown('bob')).toBe('new');
  await app.store.retryPending();
  expect(app.sent.at(-1)).toMatchObject(['s-bob', { data: 'new' }]);
  await app.confirm('s-bob', 'e2');
  expect(app.store.info(app.people[0])).toMatchObject({ source: 'server', label: 'This device' });
  expect(app.shown('bob')).toBe('new');
  await expect.poll(() => [...disk.keys()]).toEqual([`${FOLDER}/index.json`, `${FOLDER}/s-bob.e2.jpg`]);
});

test('what the user does while the app starts is not lost', async () => {
  const app = new App();
  void app.store.setAccount(` ${ALICE.toUpperCase()} `, true);
  expect(await app.store.setPicture(app.people[0]!, 'early')).toBe(true);
  expect(app.shown('bob')).toBe('early');
  expect(await app.store.clearPicture(app.people[0]!)).toBe(true);
  await app.confirm('s-bob', 'e1'); // was on its way already
  expect(app.shown('bob')).toBeNull();
  await app.store.retryPending();
  expect(app.sent.at(-1)).toMatchObject(['s-bob', { remove: true }]);
  await app.store.applyAvatars([{ id: 's-bob', avatar: { code: 204 } }]);
  expect(app.shown('bob')).toBeNull();
});

test.each([
  [413, 'The picture is too large for the server'],
  [507, 'The account storage on the server is full'],
])('a picture that the server refuses with %i gives way to the one before', async (code, reason) => {
  const app = await start();
  app.pictures.set('s-bob', 'b1');
  await app.sync();
  await app.store.setPicture(app.people[0]!, 'new');
  await expect.poll(() => app.sent).toHaveLength(1);
  await app.store.applyAvatars([{ id: 's-bob', avatar: { code } }]);
  expect(app.notifyUser).toHaveBeenCalledExactlyOnceWith('Contact picture not saved', reason);
  expect(app.shown('bob')).toBe('picture b1');
});

test('another device is heard, others and the own echo are not', async () => {
  const app = await start();
  app.pictures.set('s-bob', 'b1');
  await app.sync();
  app.refetch.mockClear();
  const tell = (change: object, account = ALICE): Promise<void> =>
    app.store.handleChanged(JSON.stringify({ namespace: 'avatars', id: 's-bob', op: 'put', ...change }), account);
  await tell({ etag: 'b1' });
  await tell({ etag: 'b2', device_id: OWN });
  await tell({ etag: 'b2', namespace: 'keys' });
  await tell({ etag: 'b2' }, 'bob@alpha.test');
  await tell({ etag: 'b2', id: '.hidden' });
  expect(app.refetch).not.toHaveBeenCalled();
  await tell({ etag: 'b2', device_id: 'other' });
  await tell({ etag: 'b3', device_id: 'other' });
  expect(app.refetch).toHaveBeenCalledTimes(2);
  await tell({ op: 'delete', device_id: 'other' });
  expect(app.shown('bob')).toBeNull();
});

test('of two accounts that follow each other quickly only the last one counts', async () => {
  const app = await start();
  await app.store.setPicture(app.people[0]!, 'of alice');
  const [first, last] = [app.store.setAccount('bob@alpha.test', true), app.store.setAccount('carol@alpha.test', true)];
  await Promise.all([first, last]);
  expect([app.store.account, app.shown('bob')]).toEqual(['carol@alpha.test', null]);
  await app.store.setAccount(ALICE, true);
  expect(app.shown('bob')).toBe('of alice');
  await app.store.expunge('', 'bob'); // deleted, and the server never had him
  await expect.poll(() => [...disk.keys()].filter((path) => path.includes('local-'))).toEqual([]);
  await app.store.setPicture(app.people[1]!, 'another');
  await app.store.forget(ALICE);
  expect([app.store.account, app.shown('carol')]).toEqual([null, null]);
});

test('names and notices from outside are taken as they are meant', () => {
  expect([sourceHash(''), sourceHash('abc')]).toEqual(['811c9dc5000015050', '1a47e90b0b8732853']);
  expect(['.a', 'a/b', '', 'a'.repeat(129), 'a.b-c_1'].map(validName)).toEqual([false, false, false, false, true]);
  expect(extensionFor('image/PNG; charset=x')).toBe('png');
  expect(parseStorageChanged('{"namespace":"avatars","id":"1","op":"burn"}')).toBeNull();
});

import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Contact } from '../src/contacts/contact';
import type { Phone } from '../src/platform/phone';
import type { OutgoingJournalEntry } from '../src/sync/fields';
import { changeState } from './changeState';
import { addressOf, openTown } from './kit';
import { memoryPhone, startRun } from './memoryPhone';
import { openApp } from './openApp';

const contact = (name: string): Contact =>
  ({ id: name, uri: `${name}@alpha.test`, uris: [], unread: [], publicKey: 'known' }) as unknown as Contact;

const start: typeof openApp = async (...phone) => {
  const app = await openApp(...phone);
  onTestFinished(app.close);
  return app;
};
afterEach(() => void vi.useRealTimers());

test('a message that comes to the open chat while the app is away is read once the user is back', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const bob = addressOf('bob');
  const unread = (): number | undefined => alice.nuvra.lookupContact(bob)?.unread.length;
  alice.nuvra.selectChatContact(bob);
  alice.nuvra.setFullScreen(true);
  await expect.poll(() => alice.nuvra.state).toMatchObject({ appState: 'active', fullScreen: true });
  alice.phone.home();
  await expect.poll(() => alice.nuvra.state).toMatchObject({ appState: 'background', fullScreen: false });
  const message = { sender: bob, receiver: alice.address, contentType: 'text/plain', content: 'Are you there?' };
  await town.server.controls.injectMessage(message);
  await expect.poll(unread).toBe(1);
  alice.nuvra.selectChatContact(bob); // as happens once the contacts are loaded
  expect(unread()).toBe(1);
  alice.phone.openApp();
  await expect.poll(unread).toBe(0);
});

test('a peer who points at the shared screen hears whether anybody looks at it', async () => {
  const alice = memoryPhone('alice', { os: 'ios' });
  const app = await start(alice);
  await expect.poll(() => app.nuvra.state.appState).toBe('active');
  const sendMessage = vi.fn();
  app.nuvra.setState({ currentCall: { id: 'one', _nuvraScreenShare: true, sendMessage } as never });
  await expect.poll(() => app.nuvra.activeCall).not.toBeNull();
  alice.controls.home();
  alice.controls.openApp();
  expect(sendMessage.mock.calls.map(([body]) => body)).toEqual(['{"inApp":false}', '{"inApp":true}']);
});

test('a chat that is opened loads its messages; its contact, read again, leaves it as it is', async () => {
  const app = await start(memoryPhone('alice'));
  const load = vi.spyOn(app.nuvra, 'getMessages');
  app.nuvra.selectContact(contact('bob'));
  await expect.poll(() => load.mock.calls.map(([who]) => (who as Contact).id)).toEqual(['bob']);
  app.nuvra.setState({ messageZoomFactor: 3 });
  const readAgain = contact('bob');
  app.nuvra.selectContact(readAgain);
  await expect.poll(() => app.nuvra.state.selectedContact).toBe(readAgain);
  expect(app.nuvra.state.messageZoomFactor).toBe(3);
});

test('another server address connects and signs in anew, except while the phone is wiped', async () => {
  const app = await start(memoryPhone('alice'));
  const connect = vi.spyOn(app.nuvra, 'connectToNuvraServer');
  const register = vi.spyOn(app.nuvra, 'handleRegistration');
  app.nuvra.setState({
    accountId: 'alice@alpha.test',
    password: 'tea',
    accountVerified: true,
    wsUrl: 'wss://beta.test',
  });
  await expect.poll(() => register.mock.calls).toEqual([['alice@alpha.test', 'tea', 'wsUrl']]);
  expect(connect).toHaveBeenCalledExactlyOnceWith(true, 'cdu-wsUrl');
  app.nuvra.wiping = true;
  await new Promise<void>((applied) => app.nuvra.setState({ wsUrl: 'wss://gamma.test' }, applied));
  expect(connect).toHaveBeenCalledOnce();
});

test('a change that one reaction fails on still reaches the others', async () => {
  const app = await start(memoryPhone('alice'));
  vi.spyOn(app.nuvra, 'refreshNavigationItems').mockImplementation(() => {
    throw new Error('broken');
  });
  const journal = vi.spyOn(app.nuvra, '_logSyncCursor');
  app.nuvra.setState({ allContacts: [], lastSyncId: '42' });
  await expect.poll(() => journal.mock.calls.length).toBe(1);
});

test('the log is trimmed with every fortieth beat', async () => {
  const app = await start(memoryPhone('alice'));
  const trim = vi.spyOn(app.nuvra, 'trimLogs');
  app.nuvra.heartbeats = 38;
  app.nuvra.heartbeat();
  expect(trim).not.toHaveBeenCalled();
  app.nuvra.heartbeat();
  expect(trim).toHaveBeenCalledOnce();
});

test('what waits for the journal since the last run is kept beside what is new', async () => {
  const alice = memoryPhone('alice');
  const entry = (id: string): OutgoingJournalEntry => ({ id, action: 'removeMessage', data: {}, ts: '', account: '' });
  const lastRun = startRun(alice);
  await lastRun.phone.keyValue.set('outgoingJournalEntries', JSON.stringify({ old: entry('old') }));
  lastRun.end();
  const slowly = (phone: Phone): Phone => ({
    ...phone,
    keyValue: {
      ...phone.keyValue,
      get: async (key) => {
        await opened;
        return phone.keyValue.get(key);
      },
    },
  });
  let open = (): void => undefined;
  const opened = new Promise<void>((ready) => (open = ready));
  const app = await start(alice, slowly);
  app.nuvra.outgoingJournalEntries = { new: entry('new') };
  open();
  await expect.poll(() => Object.keys(app.nuvra.outgoingJournalEntries)).toEqual(['old', 'new']);
});

/** What the phone is told of the app: whether somebody looks at it, and at which chat. */
interface Heard {
  isActive: boolean | null;
  chat: string | null;
}

function withEars(phone: Phone, heard: Heard, launchMessage: string | null = null): Phone {
  const NuvraBridge = {
    ...phone.modules.NuvraBridge!,
    consumeLaunchMessageUri: () => launchMessage,
    setAppActive: (isActive: boolean) => void (heard.isActive = isActive),
    setActiveChat: (chat: string | null) => void (heard.chat = chat),
  };
  return { ...phone, modules: { ...phone.modules, NuvraBridge } };
}

test('an app that the user leaves while it starts knows that nobody is looking', async () => {
  const alice = memoryPhone('alice');
  const heard: Heard = { isActive: null, chat: null };
  const enableConnectionService = async (): Promise<void> => alice.controls.home();
  const { nuvra } = await start(alice, (phone) => ({
    ...withEars(phone, heard),
    callScreen: { ...phone.callScreen, enableConnectionService },
  }));
  await expect.poll(() => nuvra.state.appState).toBe('background');
  expect(heard.isActive).toBe(false);
  alice.controls.openApp();
  await expect.poll(() => nuvra.state.appState).toBe('active');
});

test('the phone knows which chat the user sees: after a tapped notification, after a call, and not while away', async () => {
  const alice = memoryPhone('alice');
  const heard: Heard = { isActive: null, chat: null };
  const { nuvra } = await start(alice, (phone) => withEars(phone, heard, 'message/bob@alpha.test'));
  nuvra.changeRoute('/ready', 'start_up');
  await expect.poll(() => heard.chat).toBe('bob@alpha.test');
  nuvra.changeRoute('/call', 'media_ready');
  nuvra.goBackToHome();
  await changeState(nuvra);
  expect(heard.chat).toBe('bob@alpha.test');
  nuvra.goBackToHome();
  await expect.poll(() => heard.chat).toBeNull();

  alice.controls.home();
  alice.controls.openApp();
  nuvra.selectChatContact('carol@alpha.test');
  alice.controls.home(); // before the app has drawn any of it
  await nuvra._sleep(150);
  expect(heard).toEqual({ isActive: false, chat: null });
  alice.controls.openApp();
  await expect.poll(() => heard).toEqual({ isActive: true, chat: 'carol@alpha.test' });
});

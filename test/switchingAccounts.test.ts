import { afterEach, expect, test, vi } from 'vitest';
import { changeState } from './changeState';
import { FILE } from '../src/foundation/contentTypes';
import type { FileTransferMetadata } from '../src/foundation/fileTransferMetadata';
import { addressOf, befriend, type Handset, type Name, openTown, PASSWORD, say } from './kit';
import { canBeWoken } from './kit/calling';

afterEach(() => vi.restoreAllMocks());

async function switchTo(phone: Handset, name: Name): Promise<void> {
  await phone.nuvra.switchAccount(addressOf(name), PASSWORD);
  await expect.poll(() => phone.nuvra.state.accountId).toBe(addressOf(name));
  await phone.registered();
}

test('each account keeps its own look, however often they take turns on one phone', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  const look = (): object => {
    const { themeMode, bubbleColor } = phone.nuvra.state.accountSetting['device']!;
    return { themeMode, bubbleColor, dark: phone.nuvra.state.dark };
  };
  const hers = { themeMode: 'night', bubbleColor: 'teal', dark: true };
  const his = { themeMode: 'system', bubbleColor: 'blue', dark: false };
  await phone.nuvra.setAccountSetting('device.themeMode', 'night');
  await phone.nuvra.setAccountSetting('device.bubbleColor', 'teal');
  const { routerHistory } = await import('../src/foundation/routerHistory'); // the app's own
  const routes = vi.spyOn(routerHistory, 'push');
  for (let turn = 1; turn <= 3; turn += 1) {
    await switchTo(phone, 'bob');
    expect(look()).toEqual(his);
    await switchTo(phone, 'alice');
    expect(look()).toEqual(hers);
  }
  expect(routes).not.toHaveBeenCalled(); // nobody saw the sign-in screen
  await phone.reopen();
  await phone.registered();
  expect(phone.nuvra.state.accountId).toBe(addressOf('alice'));
  expect(look()).toEqual(hers);
});

test('what one account has open is closed for the next one, who could delete the wrong account in it', async () => {
  const phone = await (await openTown()).signIn('alice');
  const shown = (): string => document.body.textContent;
  phone.nuvra.navigationBarRef.current!.turn('showDeleteAccountModal', true);
  const { showThemedAlert } = await import('../src/core/ui/themedAlert'); // the app's own
  showThemedAlert('Remove link', 'It can no longer be used to call you.');
  phone.nuvra.postSystemNotification('Missed call', { body: 'From carol' });
  phone.nuvra._showInfo('Backup complete');
  await expect.poll(shown).toMatch(/Missed call.*Delete account.*Backup complete.*Remove link/);
  await switchTo(phone, 'bob');
  expect(shown()).not.toMatch(/Delete account|Backup complete|Remove link|Missed call/);
});

test('an account of another domain is found there, and so is the way back', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await switchTo(phone, 'dora');
  expect(phone.nuvra.state).toMatchObject({ nuvraDomain: 'beta.test', defaultDomain: 'beta.test' });
  await phone.reopen();
  await phone.registered();
  expect(phone.nuvra.state.accountId).toBe(addressOf('dora'));
  await switchTo(phone, 'alice');
  const servers = { [addressOf('alice')]: 'alpha.test', [addressOf('dora')]: 'beta.test' };
  await expect.poll(() => phone.nuvra.state.accounts).toEqual(servers);
});

test('an account of another domain that was chosen without a network signs in once there is one', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  phone.loseNetwork();
  await phone.nuvra.switchAccount(addressOf('dora'), PASSWORD);
  await expect.poll(() => phone.nuvra.state.status?.msg).toBe('Sign In failed: No DNS TXT record');
  phone.regainNetwork();
  await phone.registered();
  expect(phone.nuvra.state).toMatchObject({ accountId: addressOf('dora'), nuvraDomain: 'beta.test' });
});

test('a switch that the server refuses says so, and the way back is open', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await phone.nuvra.switchAccount(addressOf('bob'), 'Secret2x');
  await phone.shows('Account switch failed Wrong account or password');
  await switchTo(phone, 'alice');
});

test('who signs out in the middle of a switch is not told later that it failed', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await phone.nuvra.switchAccount(addressOf('bob'), PASSWORD);
  await expect.poll(() => phone.nuvra.state.accountId, { interval: 1 }).toBe('');
  phone.nuvra.logout();
  await phone.shows('Sign in to continue');
  await phone.nuvra.handleSignIn(phone.address, 'Secret2x');
  await phone.shows('Wrong account or password');
  expect(phone.text()).not.toContain('Account switch failed');
});

test('an account that was left on its way in does not come back', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await town.server.controls.disturbHttp({ path: '/nuvra-config.json?domain=beta', what: { delayMs: 500 } });
  await phone.nuvra.switchAccount(addressOf('dora'), PASSWORD);
  const lookup = vi.spyOn(phone.nuvra, 'lookupNuvraServer');
  await expect.poll(() => phone.nuvra.state.accountId).toBe(addressOf('dora'));
  await switchTo(phone, 'bob');
  await lookup.mock.results[0]!.value; // her server is found at last
  await expect.poll(() => phone.nuvra._configRetryInFlight).toBe(false);
  await changeState(phone.nuvra);
  expect(phone.nuvra.state).toMatchObject({
    accountId: addressOf('bob'),
    nuvraDomain: 'alpha.test',
    defaultDomain: 'alpha.test',
    registrationState: 'registered',
  });
});

test('whoever signs in gets the newest configuration, also while the one before still waits for theirs', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await expect.poll(() => phone.nuvra._configRetryInFlight).toBe(false);
  await town.server.controls.disturbHttp({ path: '/nuvra-config.json', what: { delayMs: 4000 } });
  const asked = vi.spyOn(phone.platform.http, 'request');
  void phone.nuvra.refreshServerConfiguration('test');
  await switchTo(phone, 'bob');
  expect(asked.mock.calls.filter(([url]) => url.includes('config.json'))).toHaveLength(2);
});

test('a call that has opened the app for one account holds back nothing of the next one', async () => {
  const phone = await (await openTown()).signIn('alice');
  phone.phone.openLink('nuvra://call/incoming/42/bob@alpha.test//Bob/audio');
  await expect.poll(() => phone.nuvra.startedByPush).toBe(true);
  await switchTo(phone, 'carol');
  await expect.poll(() => phone.nuvra.state.accountInfo).not.toBeNull();
});

test('a picture that one user of the phone sends to the other one loads by itself there', async () => {
  const phone = await (await openTown()).signIn('alice');
  await befriend(phone, 'carol');
  const { nuvra, platform } = phone;
  const uri = `${platform.files.caches}/holiday.png`;
  await platform.files.writeBytes(uri, new Uint8Array(500));
  const picture = await nuvra.file2ChatMessage({ uri, fileName: 'holiday.png' }, addressOf('carol'));
  await nuvra.sendMessage(addressOf('carol'), picture!, FILE);
  const isSent = `select 1 from messages where msg_id = ? and sent = 1`;
  await expect.poll(async () => (await nuvra.ExecuteQuery(isSent, [picture!._id])).rows.length).toBe(1);
  await switchTo(phone, 'carol');
  phone.nuvra.selectChatContact(addressOf('alice'));
  const shown = (): FileTransferMetadata | undefined =>
    phone.nuvra.state.contactMessages.find(({ _id }) => _id === picture!._id)?.metadata as FileTransferMetadata;
  await expect.poll(shown).toBeDefined();
  phone.nuvra.autoDownloadFile(shown()!, { viewport: true }); // as the chat does with what is seen
  await expect.poll(() => shown()?.local_url).toContain('holiday.png');
});

test('who signs in next finds neither the open chat, nor the favourites or the number of the one before', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  phone.nuvra.toggleFavorite(await befriend(phone, 'bob'));
  const bob = addressOf('bob');
  phone.nuvra.selectChatContact(bob);
  const open = (): object => {
    const { decryptingMessages, favoriteUris, myPhoneNumber, selectedContact } = phone.nuvra.state;
    return { chat: selectedContact?.uri, opening: decryptingMessages[bob], favoriteUris, myPhoneNumber };
  };
  phone.nuvra.setMyAccountPhoneNumber('+31201234567');
  const opening = ['a sealed message']; // a chat in which one is being opened does not count as read
  await changeState(phone.nuvra, { decryptingMessages: { [bob]: opening } });
  await expect.poll(open).toEqual({ chat: bob, opening, favoriteUris: [bob], myPhoneNumber: '+31201234567' });
  await switchTo(phone, 'carol');
  expect(open()).toEqual({ favoriteUris: [], myPhoneNumber: '' });
});

test('who signs in while a room is on its way can call, and nobody enters the room', async () => {
  const phone = await (await openTown()).signIn('alice');
  void phone.nuvra.callKeepStartConference('tea@conference.alpha.test', { audio: true, video: false });
  await expect.poll(() => phone.nuvra.state.audioConfConnecting).toBe(true);
  await switchTo(phone, 'carol');
  expect(phone.nuvra).toMatchObject({ currentRoute: '/ready', state: { audioConfConnecting: false } });
});

test('a stored account is there at once without a network, with its people and chats, and stays signed in', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await befriend(phone, 'bob');
  await say(phone, addressOf('bob'), 'hello', 'm1');
  await switchTo(phone, 'carol');
  phone.loseNetwork();
  await expect.poll(() => phone.nuvra.canSend()).toBe(false);
  await phone.nuvra.switchAccount(phone.address, PASSWORD);
  await expect.poll(() => phone.nuvra.lookupContact(addressOf('bob'))?.lastMessage).toBe('hello');
  phone.nuvra.selectChatContact(addressOf('bob'));
  await expect.poll(() => phone.nuvra.state.contactMessages).toMatchObject([{ text: 'hello' }]);
  await phone.reopen();
  await expect.poll(() => phone.nuvra.state.accountId).toBe(phone.address);
  phone.regainNetwork();
  await phone.registered();
});

test('an account signs in where it was registered last, and others see its name at once', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await phone.nuvra.saveContactByUser({ uri: phone.address, displayName: 'Alice B.' });
  await phone.nuvra.ExecuteQuery(`update accounts set server = 'beta.test'`);
  await phone.reopen();
  await phone.registered();
  expect(phone.nuvra.state.nuvraDomain).toBe('beta.test');
  const frames = (await town.server.controls.relayLog()).map(({ frame }) => frame as Record<string, unknown>);
  const registrations = frames.filter(({ nuvrartc }) => nuvrartc === 'account-register');
  expect(registrations.at(-1)).toMatchObject({ display_name: 'Alice B.' });
});

test('a password that was changed elsewhere is asked for, and what was written meanwhile leaves then', async () => {
  const town = await openTown();
  const [phone, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  phone.loseNetwork();
  await expect.poll(() => phone.nuvra.canSend()).toBe(false);
  await say(phone, bob.address, 'waiting', 'm1');
  await town.server.controls.seedAccount({ address: phone.address, password: 'Other1xy' });
  phone.regainNetwork();
  await phone.shows('Your password was changed');
  const [button] = [...document.querySelectorAll<HTMLElement>('[aria-label="Sign in again"]')];
  button!.click();
  await phone.shows('Sign in to continue');
  const fields = [...document.querySelectorAll('input')].map(({ value }) => value);
  expect(fields.slice(0, 2)).toEqual([phone.address, '']);
  await phone.nuvra.handleSignIn(phone.address, 'Other1xy');
  await phone.registered();
  await expect.poll(() => bob.nuvra.lookupContact(phone.address)?.lastMessage).toBe('waiting');
});

test('a notice that somebody else has left in the tray opens no chat', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const phone = await town.signIn('bob', { permissions: 'granted', os: 'android' });
  await canBeWoken(phone);
  phone.close();
  await say(alice, phone.address, 'for Bob alone');
  await expect.poll(() => phone.phone.view().notifications).toHaveLength(1);
  const [notice] = phone.phone.view().notifications;
  await phone.open();
  await phone.registered();
  await phone.nuvra.switchAccount(addressOf('carol'), PASSWORD);
  await phone.registered();
  phone.close();
  phone.phone.tapNotification(notice!.id);
  await phone.opens();
  expect(phone.text()).not.toContain('Alice');
  await phone.registered();
  await expect.poll(() => phone.nuvra.state.contactsLoaded).toBe(true);
  expect(phone.nuvra.state.selectedContact).toBeNull();
  expect(phone.nuvra.lookupContact(alice.address)).toBeNull();
});

test('who signs in right after somebody has left stays at home, however slowly the phone reads its accounts', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  const { protect, reveal } = phone.platform.secrets;
  const after = <Answer>(ms: number, answer: () => Promise<Answer>): Promise<Answer> =>
    new Promise<void>((late) => setTimeout(late, ms)).then(answer);
  vi.spyOn(phone.platform.secrets, 'reveal').mockImplementation((text) => after(1500, () => reveal(text)));
  vi.spyOn(phone.platform.secrets, 'protect').mockImplementation((text) => after(3000, () => protect(text)));
  phone.nuvra.logout();
  await phone.nuvra.handleSignIn(addressOf('bob'), PASSWORD);
  await phone.registered();
  expect(phone.nuvra.currentRoute).toBe('/ready');
});

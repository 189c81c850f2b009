import { expect, test, vi } from 'vitest';
import type { AccountSettings } from '../src/foundation/accountSettings';
import { rowsOf } from '../src/foundation/database';
import { addressOf, type Handset, type Name, openTown, PASSWORD } from './kit';

async function storedSettings({ nuvra }: Handset, owner: Name): Promise<AccountSettings> {
  const [row] = rowsOf(await nuvra.ExecuteQuery('select settings from accounts where account = ?', [addressOf(owner)]));
  return JSON.parse(String(row?.['settings'] || '{}')) as AccountSettings;
}

test('settings outlive the app, although its start writes one of them while they load', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await Promise.all([
    alice.nuvra.setAccountSetting('device.themeMode', 'night'),
    alice.nuvra.setAccountSetting('device.bubbleColor', 'teal'),
    alice.nuvra.setAccountSetting('privacy.rejectAnonymous', true),
  ]);
  alice.kill();
  await alice.open();
  await alice.registered();
  const kept = { device: { themeMode: 'night', bubbleColor: 'teal' }, privacy: { rejectAnonymous: true } };
  expect(alice.nuvra.state.accountSetting).toMatchObject(kept);
  expect(await storedSettings(alice, 'alice')).toMatchObject(kept);
  expect(alice.nuvra.state.dark).toBe(true);
});

test('a switch that a full phone can not keep goes back, and says nothing else', async () => {
  const town = await openTown();
  const { nuvra } = await town.signIn('alice');
  const notice = vi.spyOn(nuvra, 'postSystemNotification');
  await nuvra.ExecuteQuery(
    `create temp trigger full before update on accounts begin select raise(abort, 'No space left'); end`,
  );
  await Promise.all([nuvra.toggleRejectAnonymous(), nuvra.setAccountSetting('device.themeMode', 'night')]);
  expect(nuvra.state.accountSetting['privacy']?.['rejectAnonymous']).toBeFalsy();
  expect(nuvra.state).toMatchObject({ accountSetting: { device: { themeMode: 'system' } }, dark: false });
  expect(notice.mock.calls).toEqual([['Not enough free space', { body: 'What you change now is not kept.' }]]);
});

test('what somebody sets before the server has taken the new account is kept as well', async () => {
  const town = await openTown();
  const alice = await town.newPhone('alice');
  await town.server.controls.disturbRegistrations({ reason: '503 Service Unavailable', times: 1 });
  await alice.nuvra.handleSignIn(alice.address, PASSWORD);
  await expect.poll(() => alice.nuvra.state.accountId).toBe(alice.address);
  await alice.nuvra.setAccountSetting('device.themeMode', 'night');
  await alice.registered();
  await expect.poll(() => storedSettings(alice, 'alice')).toMatchObject({ device: { themeMode: 'night' } });
});

test('a setting changed in the moment in which another account takes over stays where it belongs', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  void phone.nuvra.setAccountSetting('location.tickIntervalSec', 30);
  await phone.nuvra.switchAccount(addressOf('bob'), PASSWORD);
  await expect.poll(() => phone.nuvra.state.accountId).toBe(addressOf('bob'));
  await phone.registered();
  expect(phone.nuvra.state.accountSetting['location']).toMatchObject({ tickIntervalSec: 60 });
  expect(await storedSettings(phone, 'alice')).toMatchObject({ location: { tickIntervalSec: 30 } });
  expect(await storedSettings(phone, 'bob')).not.toMatchObject({ location: { tickIntervalSec: 30 } });
});

test('work that wants silence gives it back as it was, also when the app is killed meanwhile', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const isSilent = (): unknown => alice.nuvra.state.accountSetting['privacy']?.['dnd'];

  await Promise.all([alice.nuvra.beginDnd(), alice.nuvra.beginDnd()]);
  await alice.nuvra.endDnd();
  expect(isSilent()).toBe(true);
  void alice.nuvra.endDnd();
  await alice.nuvra.beginDnd(); // a dialog that starts over ends and begins in one go
  await alice.nuvra.endDnd();
  await alice.nuvra.endDnd();
  expect(isSilent()).toBe(false);

  await alice.nuvra.beginDnd();
  alice.kill();
  await alice.open();
  await alice.registered();
  expect(isSilent()).toBe(false);

  await alice.nuvra.toggleDnd();
  await alice.nuvra.beginDnd();
  await alice.nuvra.endDnd();
  expect(isSilent()).toBe(true);
});

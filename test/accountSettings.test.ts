import { expect, test } from 'vitest';
import type { AccountSettings } from '../src/foundation/accountSettings';
import { rowsOf } from '../src/foundation/database';
import { addressOf, type Handset, type Name, openTown, PASSWORD } from './kit';

async function storedSettings({ nuvra }: Handset, owner: Name): Promise<AccountSettings> {
  const [row] = rowsOf(await nuvra.ExecuteQuery('select settings from accounts where account = ?', [addressOf(owner)]));
  return JSON.parse(String(row?.['settings'] || '{}')) as AccountSettings;
}

async function switchTo(phone: Handset, owner: Name): Promise<void> {
  await phone.nuvra.switchAccount(addressOf(owner), PASSWORD);
  await expect.poll(() => phone.nuvra.state.accountId).toBe(addressOf(owner));
  await phone.registered();
}

test('settings stay over restarts, although the start itself writes one while they load', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await Promise.all([
    alice.nuvra.setAccountSetting('device.themeMode', 'night'),
    alice.nuvra.setAccountSetting('device.bubbleColor', 'teal'),
    alice.nuvra.setAccountSetting('privacy.rejectAnonymous', true),
  ]);
  for (let start = 1; start <= 3; start++) {
    alice.kill();
    await alice.open();
    await alice.registered();
    const kept = { device: { themeMode: 'night', bubbleColor: 'teal' }, privacy: { rejectAnonymous: true } };
    expect(alice.nuvra.state.accountSetting).toMatchObject(kept);
    expect(await storedSettings(alice, 'alice')).toMatchObject(kept);
  }
  expect(alice.nuvra.state.dark).toBe(true);
});

test('accounts that take turns on a phone keep their own settings', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await phone.nuvra.setAccountSetting('device.themeMode', 'night');
  for (let turn = 1; turn <= 3; turn++) {
    // Written in the very moment in which another account takes over.
    void phone.nuvra.setAccountSetting('location.tickIntervalSec', turn);
    await switchTo(phone, 'bob');
    expect(phone.nuvra.state.accountSetting['device']).toMatchObject({ themeMode: 'system' });
    await switchTo(phone, 'alice');
    expect(phone.nuvra.state.accountSetting).toMatchObject({
      device: { themeMode: 'night' },
      location: { tickIntervalSec: turn },
    });
  }
  expect(await storedSettings(phone, 'bob')).toMatchObject({
    device: { themeMode: 'system' },
    location: { tickIntervalSec: 60 },
  });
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

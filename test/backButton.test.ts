import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import type { ConferenceCall } from '../src/nuvrartc/types';
import { openTown } from './kit';
import { answer, dial, talk } from './kit/calling';
import { north, reaches, share, trackIn, twoFriends, walkTo } from './places';

const buttons = (name: string): HTMLElement[] =>
  [...document.querySelectorAll<HTMLElement>('button, [role="menuitem"]')].filter(({ ariaLabel }) =>
    ariaLabel?.startsWith(name),
  );

/** On the phone that was opened last. */
async function press(name: string): Promise<void> {
  await expect.poll(() => buttons(name), { message: `"${name}" can be pressed` }).not.toEqual([]);
  buttons(name).at(-1)!.click();
}
const seen = async (name: string): Promise<void> => expect.poll(() => buttons(name)).not.toEqual([]);
const gone = async (name: string): Promise<void> => expect.poll(() => buttons(name)).toEqual([]);

test('whoever goes back during a call closes a menu, the call screen and the app, and is heard all the time', async () => {
  const town = await openTown();
  const [alice, carol] = [await town.signIn('alice'), await town.signIn('carol')];
  for (const headset of ['WIRED_HEADSET', 'BLUETOOTH_SCO'] as const) carol.phone.plugHeadset(true, headset);
  dial(carol, alice.address);
  await answer(alice);
  await talk(alice, carol);
  await press('Audio device: ');
  await seen('Speaker');

  carol.phone.pressBack();
  await gone('Speaker');
  expect(carol.nuvra.currentRoute).toBe('/call');
  carol.phone.pressBack();
  await carol.shows('Echo test');
  expect(carol.phone.view().place).toBe('front');
  carol.phone.pressBack();
  expect(carol.phone.view().place).toBe('background');
  await talk(alice, carol);

  carol.phone.openApp();
  await press('Call in progress — tap to return');
  expect(carol.nuvra.currentRoute).toBe('/call');
});

test('a file on its way and a shared place go on when "Back" has put the app away', async () => {
  const { alice, bob } = await twoFriends();
  await share(bob, { kind: 'untilIReturn' });
  const { files } = bob.platform;
  const uri = `${files.caches}/film`;
  await files.writeBytes(uri, randomBytes(3_000_000));
  const film = (await bob.nuvra.file2ChatMessage({ uri, fileName: 'film.mp4' }, alice.address))!;
  void bob.nuvra.sendMessage(alice.address, film, film.contentType);
  await reaches(() => {
    bob.phone.pressBack();
    return bob.phone.view().place;
  }).toBe('background');

  walkTo(bob, north(80));
  await reaches(() => trackIn(alice).at(-1)?.value?.latitude).toBeCloseTo(north(80).latitude, 5);
  await reaches(() => alice.nuvra.state.contactMessages.map(({ _id }) => _id)).toContain(film._id);
});

test('who invites others to a room goes back into it, once menu and keypad are closed', async () => {
  const town = await openTown();
  const [alice, carol] = [await town.signIn('alice'), await town.signIn('carol')];
  for (const { nuvra } of [alice, carol]) {
    nuvra.pendingConferenceSkipCountdown = true;
    void nuvra.callKeepStartConference('tea@conference.alpha.test', { audio: true, video: true, participants: [] });
  }
  const hearsCarol = (): unknown =>
    (alice.nuvra.state.currentCall as ConferenceCall | null)?.participants.some(
      ({ identity, state }) => identity.uri === carol.address && state === 'established',
    );
  await reaches(hearsCarol).toBe(true);
  await press('Camera');
  await seen('Stop video');
  carol.phone.pressBack();
  await gone('Stop video');

  await press('Menu');
  await press('Invite participants');
  await reaches(() => carol.nuvra.state.inviteContacts).toBe(true);
  await press('Show dialpad');
  await seen('#');
  carol.phone.pressBack();
  await gone('#');
  expect(carol.nuvra.state.inviteContacts).toBe(true);
  carol.phone.pressBack();
  await seen('Leave conference');
  expect([carol.nuvra.currentRoute, carol.nuvra.state.inviteContacts]).toEqual(['/conference', false]);
  expect(hearsCarol()).toBe(true);
});

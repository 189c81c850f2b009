import { expect, test } from 'vitest';
import type { RoomVisit } from '../src/conference/visit/RoomVisit';
import { headcount } from '../src/conference/visit/headcount';
import type { Stay } from '../src/guest/GuestStay';
import type { ConferenceCall } from '../src/nuvrartc/types';
import { toggleRadios } from '../src/screens/conference/Radio';
import { type Handset, openTown } from './kit';
import { ringsAt } from './kit/calling';

const TEA = 'tea@conference.alpha.test';

const conferenceOf = ({ nuvra }: Handset): ConferenceCall => nuvra.state.currentCall as ConferenceCall;
const visitOf = ({ nuvra }: Handset): RoomVisit => nuvra._visit!;

async function enter(handset: Handset): Promise<void> {
  void handset.nuvra.callKeepStartConference(TEA, { audio: true, video: false, participants: [] });
  await expect.poll(() => handset.nuvra.state.currentCall?.state).toBe('established');
}

test('a hand that is still up comes down when only two are left', async () => {
  const town = await openTown();
  const [alice, bob, carol] = [await town.signIn('alice'), await town.signIn('bob'), await town.signIn('carol')];
  for (const one of [alice, bob, carol]) await enter(one);
  conferenceOf(alice).toggleHand();
  await expect.poll(() => conferenceOf(alice).raisedHands.length).toBe(1);
  carol.nuvra.hangupCall(conferenceOf(carol).id, 'user_hangup_conference_confirmed');
  await expect.poll(() => conferenceOf(alice).raisedHands.length).toBe(0);
});

test('an invitation rings, is refused, or ends with who comes', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const carol = await town.signIn('carol', { os: 'ios' });
  await enter(alice);
  const { invitees } = visitOf(alice);
  const phaseOf = (address: string): string | undefined => invitees.invitations.get(address)?.phase;
  await town.server.controls.setCallee('bob@alpha.test', 'busy');
  alice.nuvra.setState({ selectedContacts: ['bob@alpha.test', carol.address] });
  void alice.nuvra.invitePickedContacts();
  await expect.poll(() => phaseOf('bob@alpha.test')).toBe('refused');
  expect(phaseOf(carol.address)).toBe('ringing');
  carol.phone.answerCall((await ringsAt(carol)).uuid);
  await expect.poll(() => phaseOf(carol.address)).toBeUndefined();
  expect(phaseOf('bob@alpha.test')).toBe('refused');
});

test('a tap keys every radio in the room, the next one lets go, and so does whoever leaves', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  for (const one of [alice, bob]) await enter(one);
  for (const name of ['north', 'south'])
    await town.server.controls.seatInRoom(TEA, { uri: `${name}@alpha.test`, displayName: name, radio: true });
  const statesFor = (one: Handset): (string | undefined)[] =>
    conferenceOf(one).participants.flatMap(({ radioPtt }) => (radioPtt ? [radioPtt.state] : []));
  const areBoth = async (state: string, ...seenBy: Handset[]): Promise<void> => {
    for (const one of seenBy) await expect.poll(() => statesFor(one)).toEqual([state, state]);
  };
  await areBoth('idle', alice, bob); // a tap goes by what its user sees
  toggleRadios(conferenceOf(alice));
  await areBoth('transmitting', alice, bob);
  toggleRadios(conferenceOf(alice));
  await areBoth('idle', alice, bob);
  toggleRadios(conferenceOf(alice));
  await areBoth('transmitting', alice, bob);
  alice.nuvra.hangupCall(conferenceOf(alice).id, 'user_hangup_conference_confirmed');
  await areBoth('idle', bob);
});

test('a guest who goes by the name of a bridge is seen, counted and can be removed, and a bridge is nobody', async () => {
  const town = await openTown();
  const [alice] = [await town.signIn('alice'), await town.signIn('bob')]; // the guest's page runs on his phone
  await enter(alice);
  await town.server.controls.seatInRoom(TEA, { uri: '+31205551234@alpha.test', displayName: 'Reception' });
  const { GuestStay } = await import('../src/guest/GuestStay');
  const seen: Stay[] = [];
  const guest = new GuestStay(TEA, (stay) => seen.push(stay));
  await guest.enter('Audio Bridge');
  await expect.poll(() => headcount(conferenceOf(alice))).toBe(2);
  await alice.shows('Audio Bridge');
  expect(conferenceOf(alice).participants).toHaveLength(3);
  expect(alice.text()).not.toContain('Telephone bridge');
  const press = async (button: string): Promise<void> => {
    await expect.poll(() => document.querySelector(button)).not.toBeNull();
    document.querySelector<HTMLElement>(button)!.click();
  };
  await press('[aria-label="Audio Bridge"] [aria-label="Remove from conference"]');
  await press('[aria-label="Remove"]');
  await expect.poll(() => seen.at(-1)).toEqual({ phase: 'over', why: 'Somebody in the room has removed you.' });
});

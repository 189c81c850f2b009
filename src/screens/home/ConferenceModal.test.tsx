/*
 * Draws the dialog for joining a conference, works it by the labels on screen and checks what it
 * hands to the join function. The drawn screen and that function are shared by the tests, so each
 * screen is taken down afterwards and the checks look at the latest call. The last two tests draw
 * nothing and ask the rules for room names and participants directly.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import type { Contact } from '../../contacts/contact';
import { ConferenceModal, type ConferenceModalProps } from './ConferenceModal';
import { roomProblem, sanitizeParticipants, typedRoom } from './roomNames';

let screen: Drawn | undefined;
// Tests that draw nothing leave the screen undefined, which is why the call is optional.
afterEach(async () => {
  await screen?.leave();
  screen = undefined;
});

const join = vi.fn<ConferenceModalProps['handleConferenceCall']>();
/**
 * The change is spread last, so it replaces the defaults above it.
 */
const dialog = (change: Partial<ConferenceModalProps>): React.ReactNode => (
  <ConferenceModal
    show
    handleConferenceCall={join}
    targetUri=""
    myInvitedParties={{ board: ['bob', 'carol@alpha.test'] }}
    accountId="alice@alpha.test"
    selectedContact={null}
    defaultDomain="alpha.test"
    defaultConferenceDomain="conference.alpha.test"
    {...change}
  />
);
const isDisabled = (name: string): boolean => screen!.find(name)!.ariaDisabled === 'true';
const room = (): string => (screen!.find('Room name or dial-in number') as HTMLInputElement).value;

test('a room is proposed, and whoever names another one invites the people of that room', async () => {
  screen = await drawOnPhone(dialog({}));
  // Six digits without a leading 0, which fits the rule for dial-in numbers.
  expect(room()).toMatch(/^[1-9]\d{5}$/);
  expect(isDisabled('Video')).toBe(false);
  // Focus alone empties the proposed room, and without a room nobody can press Video.
  await screen.settle(() => screen!.find('Room name or dial-in number')!.focus());
  expect([room(), isDisabled('Video')]).toEqual(['', true]);
  // The capital is lowered before the lookup, so "Board" finds the people kept under "board". With
  // bob removed, only carol is left to invite.
  await screen.type('Room name or dial-in number', 'Board');
  await screen.press('Remove bob');
  await screen.press('Video');
  expect(join).toHaveBeenLastCalledWith('board@conference.alpha.test', {
    audio: true,
    video: true,
    participants: ['carol@alpha.test'],
    domain: 'alpha.test',
  });
});

test("a link to a room elsewhere says where that is, and proposes none of the people from the user's own", async () => {
  screen = await drawOnPhone(dialog({ targetUri: 'board@conference.beta.test' }));
  expect(screen.text()).toContain('at conference.beta.test');
  await screen.press('Audio');
  expect(join).toHaveBeenLastCalledWith(
    'board@conference.beta.test',
    expect.objectContaining({ participants: [], video: false }),
  );
  // Typing a name gives up the linked server, and the room is then sought at the default
  // conference domain.
  await screen.type('Room name or dial-in number', 'lunch');
  expect(screen.text()).not.toContain('beta.test');
  await screen.press('Audio');
  expect(join).toHaveBeenLastCalledWith('lunch@conference.alpha.test', expect.anything());
});

test('left and opened again, the dialog invites everybody again', async () => {
  const board = { uri: 'board@conference.alpha.test', participants: ['bob@alpha.test'] } as unknown as Contact;
  const opened = { selectedContact: board, targetUri: board.uri };
  screen = await drawOnPhone(dialog(opened));
  await screen.press('Remove bob');
  await screen.press('Close join conference');
  // Closing also calls the join function, with an empty room.
  expect(join).toHaveBeenLastCalledWith('');
  // The dialog is hidden and shown on the same screen, so the removal of bob has to be forgotten
  // by the dialog itself.
  await screen.draw(dialog({ ...opened, show: false }));
  await screen.draw(dialog(opened));
  expect(screen.find('Remove bob')).not.toBeNull();
});

// Leading zeros go first: "00123" leaves "123", one digit short of the four required. Twenty
// digits are cut to 16, and a name loses its capitals, spaces and question mark.
test.each([
  ['00123', '123', 'A dial-in number must be 4–16 digits and not start with 0'],
  ['0123456', '123456', null],
  ['12345678901234567890', '1234567890123456', null],
  ['My Room?1', 'myroom1', null],
])('who types "%s" gets the room "%s"', (typed, name, problem) => {
  expect(typedRoom(typed)).toBe(name);
  expect(roomProblem(name)).toBe(problem);
});

// Tea is left out although her domain differs from the room's. Bridget stays, trimmed to lower
// case like the rest, because beginning with "bridge" is not enough to be one.
test('neither the user nor the room nor a bridge is invited, but Bridget is', () => {
  const given = [
    'alice@alpha.test',
    ' Tea@alpha.test',
    'x@conference.beta.test',
    'SIP-Bridge',
    'Bridget@alpha.test',
    '',
  ];
  expect(sanitizeParticipants(given, 'tea@conference.alpha.test', 'alice@alpha.test')).toEqual(['bridget@alpha.test']);
});

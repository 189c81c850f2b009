import { isRoomGuest } from '../../conference/invitableContacts';

/** What rooms may be called, and who is invited to them. */

const LONGEST_NUMBER = 16;
const strangeCharacters = /[^a-z\d\-_.!~*'&=+$,]/g;
const digits = /^\d*$/;

/** Six digits, which can also be dialled. */
export const random6DigitRoom = (): string =>
  `${1 + Math.floor(Math.random() * 9)}${String(Math.floor(Math.random() * 100_000)).padStart(5, '0')}`;

/** What is left of a typed text. */
export function typedRoom(text: string): string {
  const room = text.toLowerCase().replace(strangeCharacters, '').replace(/^0+/, '');
  return digits.test(room) ? room.slice(0, LONGEST_NUMBER) : room;
}

/** Why nobody can join there; null when they can, or when there is no room yet. */
export function roomProblem(room: string): string | null {
  if (!room) return null;
  if (digits.test(room)) {
    return /^[1-9]\d{3,15}$/.test(room) ? null : 'A dial-in number must be 4–16 digits and not start with 0';
  }
  const isName = room.length <= 64 && !room.startsWith('0') && room.replace(strangeCharacters, '') === room;
  return isName ? null : 'Not a valid room name (it must not start with 0)';
}

export const roomAddress = (room: string, conferenceDomain: string): string =>
  `${room.replace(/[\s@()]/g, '')}@${conferenceDomain}`.toLowerCase();

/** Leaves out the user, the room itself, and whatever is no person. */
export const sanitizeParticipants = (addresses: readonly string[], room: string, accountId: string): string[] =>
  addresses.map((address) => address.trim().toLowerCase()).filter((address) => isRoomGuest(address, room, accountId));

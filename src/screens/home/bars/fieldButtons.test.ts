import { expect, test } from 'vitest';
import { fieldButtons } from './fieldButtons';
import type { URIInputProps } from './URIInput';

const nothing = (): void => undefined;
/** Empty, on the contact list. */
const field: URIInputProps = {
  defaultValue: '',
  onChange: nothing,
  onSelect: nothing,
  shareToContacts: false,
  inviteContacts: false,
  searchMessages: false,
  showDialpad: true,
  isDialpadActive: false,
  onDialpadPress: nothing,
  onBackspace: nothing,
  showQr: true,
  onQrPress: nothing,
};
const typed = { defaultValue: '020' };
const padOpen = { isDialpadActive: true };
const search = { onCloseSearch: nothing };
const picked = { inviteContacts: true, inviteEnabled: true, onInvitePress: nothing, showQr: false };

test.each<[string, Partial<URIInputProps>, string[]]>([
  ['empty', {}, ['Show dialpad', 'Scan QR code']],
  ['with a text', typed, ['Clear search']],
  ['with the keypad', padOpen, ['Clear search and close dialpad']],
  ['with keypad and text', { ...padOpen, ...typed }, ['Delete last character', 'Clear search and close dialpad']],
  ['that can be closed', { ...search, ...padOpen }, ['Close search']],
  ['that can be closed, with a text', { ...search, ...typed }, ['Clear search', 'Close search']],
  ['with somebody to invite', picked, ['Invite selected contacts', 'Show dialpad']],
  ['with somebody to invite, and a text', { ...picked, ...typed }, ['Clear search', 'Invite selected contacts']],
])('the buttons of a field %s', (_, change, labels) => {
  expect(fieldButtons({ ...field, ...change }).map(({ label }) => label)).toEqual(labels);
});

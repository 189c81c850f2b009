import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import type { Contact } from '../contacts/contact';
import { EditConferenceModal } from './EditConferenceModal';

let screen: Drawn;
afterEach(() => screen.leave());

const person = (uri: string, more: Partial<Contact> = {}): Contact =>
  ({ uri, name: '', email: '', photo: null, tags: [], participants: [], ...more }) as unknown as Contact;

test('a room gets a name, invitees and silence, and none of it before it is saved', async () => {
  const [close, saveConference] = [vi.fn(), vi.fn()];
  const room = person('board@conference.alpha.test');
  screen = await drawOnPhone(
    <EditConferenceModal
      show
      close={close}
      selectedContact={room}
      room="board"
      displayName="Board"
      invitedParties={['bob', ' BOB@alpha.test ', 'alice@alpha.test']}
      accountId="alice@alpha.test"
      defaultDomain="alpha.test"
      allContacts={[room, person('bob@alpha.test', { name: 'Bob' }), person('carol@alpha.test', { name: 'Carol' })]}
      saveConference={saveConference}
    />,
  );
  expect(screen.text()).toContain('Room board');
  expect(screen.find('Remove Bob')).not.toBeNull();
  await screen.press('Add people to invite');
  await screen.type('Search contacts', 'nobody');
  expect(screen.text()).toContain('No matching contacts.');
  await screen.type('Search contacts', 'CAR');
  await screen.press('Carol');
  expect((screen.find('Search contacts') as HTMLInputElement).value).toBe('');
  await screen.press('Remove Bob');
  expect(screen.find('Bob')).not.toBeNull();
  await screen.press('Done picking contacts — close the search section');
  await screen.press('Mute notifications');
  await screen.type('Conference name', '');
  await screen.press('Save');
  expect(saveConference).toHaveBeenCalledExactlyOnceWith(room.uri, ['carol@alpha.test'], room.uri, true);
  expect(close).toHaveBeenCalledOnce();
});

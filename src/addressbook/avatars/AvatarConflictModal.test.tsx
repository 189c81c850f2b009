import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { AvatarConflictModal } from './AvatarConflictModal';
import type { AvatarConflictItem } from './types';

let screen: Drawn;
afterEach(() => screen.leave());

const item = (name: string, change: Partial<AvatarConflictItem> = {}): AvatarConflictItem => ({
  contactId: `server ${name}`,
  localId: name,
  name,
  detail: name,
  serverPhoto: null,
  serverDevice: 'Device 12345678',
  serverTime: null,
  localPhoto: null,
  localTime: null,
  localSource: 'phonebook',
  default: 'server',
  ...change,
});

test('each contact begins with the newer picture, and the user may choose otherwise', async () => {
  const onConfirm = vi.fn();
  const items = [item('Ana', { detail: 'ana@x.test' }), item('Bob', { default: 'local' }), item('Cem')];
  screen = await drawOnPhone(<AvatarConflictModal show items={items} onConfirm={onConfirm} />);
  const chosen = (): (string | null | undefined)[] =>
    items.map(({ name }) => screen.find(`Keep the server picture of ${name}`)?.ariaChecked);
  expect(screen.text()).toContain('3 contacts have a picture on the server and on this device.');
  expect(screen.text()).toContain('ana@x.test');
  expect(screen.text()).toContain('2 from the server, 1 from this device');
  expect(chosen()).toEqual(['true', 'false', 'true']);

  await screen.press('Keep the picture on this device of Ana');
  expect(chosen()).toEqual(['false', 'false', 'true']);
  await screen.press('Confirm');
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith({
    'server Ana': 'local',
    'server Bob': 'local',
    'server Cem': 'server',
  });
});

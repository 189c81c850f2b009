import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import type { Contact } from '../contacts/contact';
import { DeleteHistoryModal, type DeleteHistoryModalProps } from './DeleteHistoryModal';
import { RefetchMessagesModal } from './RefetchMessagesModal';

const BOB = 'bob@alpha.test';
const bob = { id: '1', uri: BOB, name: 'Bob' } as Contact;

let screen: Drawn;
afterEach(() => screen.leave());

test.each<[string, Partial<DeleteHistoryModalProps>, string, unknown[]]>([
  [
    'messages',
    { uri: BOB, hasMessages: true, selectedContact: bob },
    'Delete messages',
    [BOB, false, { selectedContact: bob, incoming: true, outgoing: true }],
  ],
  [
    'a contact without messages',
    { uri: BOB, selectedContact: bob },
    'Delete contact',
    [BOB, false, { selectedContact: bob, deleteContact: true }],
  ],
  [
    'a contact with messages',
    { uri: BOB, hasMessages: true, deleteContact: true },
    'Delete contact',
    [BOB, false, { deleteContact: true }],
  ],
  ['everything on the device', { myself: true }, 'Wipe device', ['', false, { wipe: true }]],
])('%s: gone after the third tap, and the dialog with it', async (_what, about, title, expected) => {
  const steps: unknown[] = [];
  screen = await drawOnPhone(
    <DeleteHistoryModal
      show
      close={() => steps.push('close')}
      deleteMessages={(...given) => steps.push(given)}
      {...about}
    />,
  );
  expect(screen.text()).toContain(title);
  const verb = title.split(' ')[0]!;
  await screen.press(verb);
  await screen.press('Are you sure?');
  expect(steps).toEqual([]);
  await screen.press(`${verb} now`);
  expect(steps).toEqual([expected, 'close']);
});

test('who deletes a whole chat remotely reads who keeps it, and with a part of it there is nothing to say', async () => {
  const about = { uri: BOB, hasMessages: true, selectedContact: bob };
  screen = await drawOnPhone(<DeleteHistoryModal show close={vi.fn()} deleteMessages={vi.fn()} {...about} />);
  const hint = 'On your other devices. Bob keeps their copy.';
  expect(screen.text()).not.toContain(hint);
  await screen.press('Also delete remotely');
  expect(screen.text()).toContain(hint);
  await screen.press('Received');
  expect(screen.text()).not.toContain(hint);
});

test('messages are fetched again for the open chat', async () => {
  const [close, refetch] = [vi.fn(), vi.fn()];
  screen = await drawOnPhone(
    <RefetchMessagesModal show close={close} refetchMessages={refetch} selectedContact={bob} />,
  );
  await screen.press('3 months');
  await screen.press('Apply');
  expect(refetch).toHaveBeenCalledWith(90, BOB);
  expect(close).toHaveBeenCalledOnce();
});

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { DeleteAccountModal, type DeletionProps } from './DeleteAccountModal';

const root = {
  close: vi.fn(),
  onConfirm: vi.fn(),
  requestServerDeleteAccount: vi.fn(),
  abortServerDeleteAccount: vi.fn(),
  refreshAccountInfo: vi.fn(),
};
const pending = { client_request_id: 'request-1', requester_entity: { email: 'owner@mail.test' } };
const dialog = (change: Partial<DeletionProps> = {}, show = true): React.ReactNode => (
  <DeleteAccountModal
    {...root}
    show={show}
    accountId="alice@alpha.test"
    deleteAccountUrl="http://127.0.0.1:9/delete"
    allowDelete
    ownerEmail="owner@mail.test"
    pendingDeleteRequest={null}
    {...change}
  />
);

let screen: Drawn;
beforeEach(async () => {
  vi.resetAllMocks();
  root.refreshAccountInfo.mockResolvedValue(null);
  screen = await drawOnPhone(dialog());
});
afterEach(() => screen.leave());

test('the device forgets the account after two taps, and a way back disarms the first', async () => {
  await screen.press('Delete account on device');
  await screen.press('Delete from device');
  await screen.press('Back');
  await screen.press('Delete account on device');
  await screen.press('Delete from device');
  expect(root.onConfirm).not.toHaveBeenCalled();
  await screen.press('Confirm delete');
  expect(root.onConfirm).toHaveBeenCalledOnce();
  expect(root.close).toHaveBeenCalledOnce();
});

test('the server is asked, refuses, and accepts at the second try', async () => {
  root.requestServerDeleteAccount
    .mockRejectedValueOnce(new Error('No SIP credentials available'))
    .mockResolvedValueOnce({ email: 'owner@mail.test', client_request_id: 'request-1' });
  await screen.press('Delete account on server');
  expect(root.refreshAccountInfo).toHaveBeenCalledWith({ force: true });
  await screen.press('Request deletion');
  await screen.press('Confirm request');
  expect(screen.text()).toContain('No SIP credentials available');
  await screen.press('Request deletion');
  await screen.press('Confirm request');
  expect(screen.text()).toContain('A confirmation email has been sent to');
  expect(screen.find('Back')).toBeNull();

  await screen.press('Copy request ID');
  expect(screen.phone.controls.view().clipboard).toBe('request-1');
  await screen.draw(dialog({}, false));
  await screen.draw(dialog());
  expect(screen.text()).toContain('Choose where to delete the account from.');
});

test('an answer without an address leaves the form ready for another try', async () => {
  root.requestServerDeleteAccount.mockResolvedValue({});
  await screen.press('Delete account on server');
  await screen.press('Request deletion');
  await screen.press('Confirm request');
  expect(screen.find('Request deletion')).not.toBeNull();
});

test('a request from another device is found before a second one is made', async () => {
  root.refreshAccountInfo.mockResolvedValue({ delete_request: pending });
  await screen.press('Delete account on server');
  await screen.draw(dialog({ pendingDeleteRequest: pending }));
  expect(screen.text()).toContain('Delete request pending');
  expect(screen.find('Request deletion')).toBeNull();
});

test('a failed check does not stand in the way', async () => {
  root.refreshAccountInfo.mockRejectedValue(new Error('offline'));
  await screen.press('Delete account on server');
  expect(screen.find('Request deletion')).not.toBeNull();
});

test('a pending request can be aborted, and tried again when that fails', async () => {
  root.abortServerDeleteAccount.mockRejectedValue(new Error('offline'));
  await screen.draw(dialog({ pendingDeleteRequest: pending }));
  await screen.press('Delete account on server');
  expect(root.refreshAccountInfo).not.toHaveBeenCalled();
  expect(screen.text()).toContain('sent to owner@mail.test within the confirmation window.');
  await screen.press('Abort request');
  await screen.press('Confirm abort');
  expect(screen.text()).toContain('offline');
  expect(screen.find('Abort request')).not.toBeNull();
});

test('a server that takes no requests from the app has a page for it', async () => {
  await screen.draw(dialog({ allowDelete: false, pendingDeleteRequest: pending }));
  expect(screen.text()).not.toContain('Delete request pending');
  await screen.press('Delete account on server (opens browser)');
  expect(screen.phone.controls.view().openedLinks).toEqual(['http://127.0.0.1:9/delete']);
  expect(root.close).toHaveBeenCalledOnce();
});

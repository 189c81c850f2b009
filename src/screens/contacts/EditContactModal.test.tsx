import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import type { Contact } from '../../contacts/contact';
import { EditContactModal, type EditContactModalProps } from './EditContactModal';

let screen: Drawn;
afterEach(() => screen.leave());

const ana = {
  id: 'ana',
  uri: 'ana@alpha.test',
  uris: ['+3120123@alpha.test', 'Ana@alpha.test'],
  tags: ['Favorite', 'messages', 'noread'],
  localProperties: { preferredVideoCodec: 'VP8', enableAudioRecording: false },
} as unknown as Contact;

const dialog = (change: Partial<EditContactModalProps>): React.ReactNode => (
  <EditContactModal
    {...({
      show: true,
      close: vi.fn(),
      uri: ana.uri,
      displayName: 'Ana',
      organization: '',
      email: '',
      selectedContact: ana,
      defaultDomain: 'alpha.test',
      existingGroups: () => ['r&d', 'messages'],
      readReceipts: true,
      preferredVideoCodec: 'H264',
      encryptionMode: 'sdes',
      contactHasStoredMessages: async (address: string) => address === 'ana@alpha.test',
      accountInfo: null,
      ...change,
    } as unknown as EditContactModalProps)}
  />
);
const value = (name: string): string => (screen.find(name) as HTMLInputElement).value;
const isDisabled = (name: string): boolean => screen.find(name)!.ariaDisabled === 'true';

test('a contact is changed only by saving, and only where the user has changed it', async () => {
  const [close, saveContactByUser] = [vi.fn(), vi.fn()];
  screen = await drawOnPhone(dialog({ close, saveContactByUser }));
  expect([value('SIP address'), value('Telephone number')]).toEqual(['ana@alpha.test', '+3120123']);
  expect((screen.find('SIP address') as HTMLInputElement).readOnly).toBe(true);

  await screen.type('Email', 'Ana@');
  expect(screen.text()).toContain('Invalid email address');
  expect(isDisabled('Save')).toBe(true);
  await screen.type('Email', ' Ana@Mail.test ');
  await screen.type('Telephone number', '+31 (20) 1234');
  await screen.press('Read receipts');
  await screen.press('Caregiver');
  await screen.press('Edit tags');
  expect(screen.find('Remove tag messages')).toBeNull();
  await screen.press('Add group r&d');
  await screen.press('Advanced');
  await screen.press('Default (H264)');
  await screen.press('Mandatory');
  await screen.press('Save');
  expect(close).toHaveBeenCalledOnce();
  expect(saveContactByUser).toHaveBeenCalledExactlyOnceWith(
    {
      uri: 'ana@alpha.test',
      uris: ['ana@alpha.test', '+31201234'],
      displayName: 'Ana',
      organization: '',
      email: 'ana@mail.test',
      tags: ['favorite', 'messages', 'caregiver', 'r&d'],
      tagsBefore: ['favorite', 'messages', 'noread'],
      localProperties: {
        caregiver: true,
        autoanswer: false,
        preferredVideoCodec: null,
        preferredAudioCodec: null,
        encryptionMode: 'zrtp_mandatory',
        enableAudioRecording: false,
      },
    },
    ana,
  );
});

test('the next opening begins anew, but for what was unfolded', async () => {
  screen = await drawOnPhone(dialog({}));
  await screen.type('Display name', 'Somebody else');
  await screen.press('Advanced');
  await screen.draw(dialog({ show: false }));
  await screen.draw(dialog({}));
  expect(value('Display name')).toBe('Ana');
  expect(screen.text()).toContain('zRTP Encryption');
});

test('the own account tells the server only what is new', async () => {
  const own = {
    myself: true,
    selectedContact: null,
    uri: 'me@alpha.test',
    email: 'me@mail.test',
    currentPassword: 'Old1aa',
  };
  const operations = {
    close: vi.fn(),
    saveContactByUser: vi.fn(),
    setMyPhoneNumber: vi.fn(),
    setServerCallerId: vi.fn().mockResolvedValue(null),
    setServerEmail: vi.fn(),
    changeSipPassword: vi.fn().mockRejectedValueOnce(new Error('The server is away')),
    readDevicePhoneNumber: vi.fn().mockResolvedValue('+31612345678'),
  };
  screen = await drawOnPhone(dialog({ ...own, ...operations, myPhoneNumber: '' }));
  await screen.settle(() => screen.find('Mobile number')!.focus());
  expect(value('Mobile number')).toBe('+31612345678');
  await screen.type('Mobile number', '0612345678');
  await screen.press('Save');
  expect(screen.text()).toContain('Must start with + or 00');
  expect(operations.setServerCallerId).not.toHaveBeenCalled();

  await screen.type('Mobile number', '+31687654321');
  await screen.press('Change password');
  await screen.type('New password', 'New1aa');
  await screen.press('Save');
  expect(screen.text()).toContain('The server is away');
  expect(operations.close).not.toHaveBeenCalled();
  await screen.press('Save');
  expect(operations.close).toHaveBeenCalledOnce();
  expect(operations.changeSipPassword).toHaveBeenLastCalledWith('New1aa');
  expect(operations.setServerCallerId).toHaveBeenLastCalledWith('+31687654321');
  expect(operations.setServerEmail).not.toHaveBeenCalled();
});

test('a public key is removed with a second tap, and copied with one', async () => {
  const [close, deletePublicKey] = [vi.fn(), vi.fn()];
  screen = await drawOnPhone(dialog({ publicKey: 'no key', close, deletePublicKey }));
  await screen.press('Delete');
  expect(isDisabled('Copy')).toBe(true);
  expect(deletePublicKey).not.toHaveBeenCalled();
  await screen.press('Tap to confirm');
  expect(deletePublicKey).toHaveBeenCalledExactlyOnceWith('ana@alpha.test');

  await screen.draw(dialog({ publicKey: 'my key', myself: true, uri: 'me@alpha.test', close }));
  expect(screen.find('Delete')).toBeNull();
  await screen.press('Copy');
  expect(screen.phone.controls.view().clipboard).toBe('my key');
  expect(close).toHaveBeenCalledTimes(2);
});

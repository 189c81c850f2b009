import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import type { Connection } from '../../nuvrartc/types';
import { RegisterBox, type RegisterBoxProps } from './SignInScreen';

const root = {
  handleSignIn: vi.fn(async () => undefined),
  handleEnrollment: vi.fn(),
  lookupNuvraServer: vi.fn(async () => undefined),
  resetNuvraServerStatus: vi.fn(),
  toggleQRCodeScannerFunc: vi.fn(),
  requestCameraPermission: vi.fn(),
};
const atAlpha: RegisterBoxProps = {
  ...root,
  nuvraDomain: 'alpha.test',
  defaultDomain: 'alpha.test',
  enrollmentUrl: 'http://127.0.0.1:9/enrollment',
  serverSettingsUrl: '',
  passwordRecoveryUrl: null,
  NuvraServerDiscovery: false,
  NuvraServerDiscoveryResult: null,
  NuvraServerStatus: '',
  registrationInProgress: false,
  connection: null,
  configurations: {},
  serversAccounts: {},
  accountPasswords: null,
  myPhoneNumber: '',
  showQRCodeScanner: false,
  orientation: 'portrait',
  isTablet: false,
  showLogo: true,
};
const form = (change: Partial<RegisterBoxProps> = {}): ReactNode => <RegisterBox {...atAlpha} {...change} />;
const valueOf = (field: string): string => (screen.find(field) as HTMLInputElement).value;

let screen: Drawn;
beforeEach(async () => {
  vi.clearAllMocks();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  screen = await drawOnPhone(form());
});
afterEach(async () => {
  await screen.leave();
  vi.useRealTimers();
});

test('a bare name signs in at the default domain, and the button stays busy for 5 seconds', async () => {
  expect(screen.find('Sign In')).toBeNull();
  await screen.type('SIP address', ' alice ');
  expect(screen.find('Sign In')?.ariaDisabled).toBe('true');
  await screen.type('Password', 'Secret1x');
  await screen.press('Sign In');
  expect(root.handleSignIn).toHaveBeenCalledWith('alice@alpha.test', 'Secret1x');
  await screen.settle(() => vi.advanceTimersByTime(4900));
  expect(screen.text()).toContain('Signing In...');
  await screen.settle(() => vi.advanceTimersByTime(200));
  expect(screen.text()).not.toContain('Signing In...');
});

test('the last account of the server is filled in as soon as it is known', async () => {
  const serversAccounts = { 'alpha.test': { account: 'alice@alpha.test', password: 'Secret1x' } };
  await screen.draw(form({ serversAccounts }));
  expect([valueOf('SIP address'), valueOf('Password')]).toEqual(['alice@alpha.test', 'Secret1x']);
  await screen.press('Clear address and password');
  expect([valueOf('SIP address'), valueOf('Password')]).toEqual(['', '']);
});

test('a stored password is offered for its address, and never replaces one that was typed', async () => {
  await screen.draw(form({ accountPasswords: { 'Bob@alpha.test': 'stored' } }));
  await screen.type('SIP address', 'bob');
  expect(valueOf('Password')).toBe('stored');
  await screen.type('Password', 'typed');
  await screen.type('SIP address', 'bob@alpha.test');
  expect(valueOf('Password')).toBe('typed');
  await screen.type('SIP address', '');
  expect(valueOf('Password')).toBe('');
});

test('another server is verified first and used then', async () => {
  const serversAccounts = { 'beta.test': { account: 'bob@beta.test', password: 'stored' } };
  await screen.draw(form({ serversAccounts }));
  await screen.press('Choose another Nuvra server?');
  await screen.type('Nuvra server', 'beta.test');
  await screen.press('Check domain');
  expect(root.lookupNuvraServer).toHaveBeenLastCalledWith('beta.test', true);

  await screen.draw(form({ serversAccounts, NuvraServerDiscoveryResult: 'ready' }));
  expect((screen.find('Nuvra server') as HTMLInputElement).readOnly).toBe(true);
  await screen.press('Use domain');
  expect(root.lookupNuvraServer).toHaveBeenLastCalledWith('beta.test', false, true);
  expect(valueOf('SIP address')).toBe('bob@beta.test');
});

test('whoever is in the field of another server already keeps their cursor', async () => {
  await screen.press('Choose another Nuvra server?');
  const field = screen.find('Nuvra server') as HTMLInputElement;
  await screen.settle(() => field.focus());
  field.select();
  await screen.settle(() => vi.advanceTimersByTime(100));
  expect([field.selectionStart, field.selectionEnd]).toEqual([0, 'alpha.test'.length]);
});

test('a server that can not be used says why, also to somebody without an account', async () => {
  await screen.press('Choose another Nuvra server?');
  await screen.draw(form({ NuvraServerDiscoveryResult: 'noDNSrecord', NuvraServerStatus: 'No DNS TXT record' }));
  expect(screen.text()).toContain('No DNS TXT record');
  await screen.press('Choose another Nuvra server?');
  expect(root.resetNuvraServerStatus).toHaveBeenCalledTimes(2);
  expect(root.lookupNuvraServer).toHaveBeenLastCalledWith('alpha.test', true);
});

test('a known server is picked from the list', async () => {
  await screen.draw(form({ configurations: { 'alpha.test': {} as never, 'beta.test': {} as never } }));
  await screen.press('Choose another Nuvra server?');
  expect(screen.find('Check domain')).toBeNull();
  await screen.press('Show list of known Nuvra servers');
  await screen.press('Use beta.test');
  expect(root.lookupNuvraServer).toHaveBeenLastCalledWith('beta.test', false, true);
  expect(screen.text()).toContain('Sign in to continue');
});

test('a scanned code names the server, and the form is as it was', async () => {
  await screen.press('Choose another Nuvra server?');
  await screen.draw(form({ showQRCodeScanner: true }));
  const { whenAsked, answer } = screen.phone.controls;
  await screen.settle(async () => answer(await whenAsked('qr'), 'https://beta.test/nuvra'));
  expect(root.requestCameraPermission).toHaveBeenCalledOnce();
  expect(root.toggleQRCodeScannerFunc).toHaveBeenCalledOnce();
  await screen.draw(form());
  expect(valueOf('Nuvra server')).toBe('beta.test');
});

test('the state of the server takes the place of what the discovery said', async () => {
  const connection = { state: 'connecting' } as Connection;
  const serversAccounts = { 'beta.test': { account: 'bob@beta.test' } };
  await screen.draw(form({ connection, serversAccounts, NuvraServerStatus: 'No DNS TXT record' }));
  expect(screen.text()).toContain('No DNS TXT record');
  await screen.settle(() => vi.advanceTimersByTime(3000));
  expect(screen.text()).toContain('Server is connecting');
});

test('whoever turns the phone goes on writing', async () => {
  await screen.type('SIP address', 'alice');
  await screen.draw(form({ orientation: 'landscape' }));
  expect(valueOf('SIP address')).toBe('alice');
});

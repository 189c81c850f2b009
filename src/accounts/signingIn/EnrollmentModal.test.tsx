import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type LocalServer, startServer } from '../../../server';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { EnrollmentModal } from './EnrollmentModal';

let server: LocalServer;
let screen: Drawn;
const enrolled = vi.fn();
const dialog = (show: boolean): React.ReactNode => (
  <EnrollmentModal
    show={show}
    enrollmentUrl={`${server.url}/enrollment?domain=alpha.test`}
    myPhoneNumber=""
    handleEnrollment={enrolled}
  />
);

beforeAll(async () => {
  server = await startServer({ accounts: { 'alice@alpha.test': 'Secret1x' } });
});
afterAll(() => server.stop());
beforeEach(async () => {
  enrolled.mockClear();
  screen = await drawOnPhone(dialog(true));
});
afterEach(() => screen.leave());

async function fillIn(username: string): Promise<void> {
  await screen.type('Username', username);
  await screen.type('Email for password recovery', ' Bob@Mail.test');
  await screen.type('Password', 'Secret1x ');
  await screen.type('Confirm password', 'Secret1x');
}

test('typing begins with the name, but nobody is taken out of the field that they write in', async () => {
  await expect.poll(() => document.activeElement).toBe(screen.find('Username'));
  await screen.leave();
  screen = await drawOnPhone(dialog(true));
  screen.find('Password')!.focus();
  await new Promise((later) => setTimeout(later, 300));
  expect(document.activeElement).toBe(screen.find('Password'));
});

test('a free name becomes an account that can sign in', async () => {
  await fillIn('Bob.Smith!');
  expect((screen.find('Username') as HTMLInputElement).value).toBe('bob.smith');
  await screen.press('Sign Up');
  await screen.waitFor('Enter username (min 4 letters)');
  expect(enrolled).toHaveBeenCalledWith({
    id: 'bob.smith@alpha.test',
    password: 'Secret1x',
    displayName: 'bob.smith',
    email: 'bob@mail.test',
  });
});

test('a taken name is refused, and everything typed stays', async () => {
  await fillIn('alice');
  await screen.press('Sign Up');
  await screen.waitFor('Username is taken. Choose another one!');
  expect(enrolled).not.toHaveBeenCalled();
  expect((screen.find('Username') as HTMLInputElement).value).toBe('alice');
  await screen.press('Dismiss');
  expect(screen.text()).not.toContain('taken');
});

test('an answer that makes no sense is a failure', async () => {
  await server.controls.disturbHttp({ path: '/enrollment', what: { status: 502 }, times: 1 });
  await fillIn('carol');
  await screen.press('Sign Up');
  await screen.waitFor('Could not decode response data');
});

test('whoever changes his mind finds an empty form the next time', async () => {
  await screen.type('Username', 'bob');
  expect(screen.text()).toContain('Enter username (min 4 letters)');
  await screen.press('Close');
  expect(enrolled).toHaveBeenCalledWith(null);
  await screen.draw(dialog(false));
  await screen.draw(dialog(true));
  expect((screen.find('Username') as HTMLInputElement).value).toBe('');
});

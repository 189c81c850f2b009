import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import { PaymentInfoModal } from './PaymentInfoModal';
import { SetCallerIdModal } from './SetCallerIdModal';
import { SwitchAccountModal } from './SwitchAccountModal';

let screen: Drawn;
afterEach(() => screen.leave());

test('the dialog is closed before the accounts are switched', async () => {
  const steps: string[] = [];
  screen = await drawOnPhone(
    <SwitchAccountModal
      show
      accountId="alice@alpha.test"
      accountPasswords={{ 'alice@alpha.test': 'one', 'bob@alpha.test': 'two' }}
      close={() => steps.push('close')}
      onSwitch={(...login) => steps.push(login.join(' '))}
      onLogout={() => steps.push('log out')}
    />,
  );
  expect(screen.find('Switch to alice@alpha.test')).toBeNull();
  await screen.settle(() => {
    screen.find('Switch to bob@alpha.test')!.click();
    expect(steps).toEqual(['close']);
  });
  await expect.poll(() => steps).toEqual(['close', 'bob@alpha.test two']);
  await screen.press('Sign out');
  await expect.poll(() => steps.slice(2)).toEqual(['close', 'log out']);
});

test('payment details are copied, and the receipt has an address', async () => {
  const dialog = (reason: string, paymentAccounts: Record<string, unknown>[]): React.ReactNode => (
    <PaymentInfoModal show close={() => undefined} reason={reason} paymentAccounts={paymentAccounts} />
  );
  screen = await drawOnPhone(dialog('credit', [{ iban: 'NL91' }]));
  await screen.press('Copy details');
  expect(screen.phone.controls.view().clipboard).toBe('Iban: NL91');
  await screen.press('billing@alpha.test');
  expect(screen.phone.controls.view().openedLinks).toEqual([
    'mailto:billing@alpha.test?subject=Tesmo%20payment%20receipt%20%E2%80%94%20account%3A%20&body=Please%20find%20attached%20my%20bank%20transfer%20receipt.%0A',
  ]);

  await screen.draw(dialog('gift', []));
  expect(screen.text()).toContain('Payment details are not configured');
  expect(screen.find('Copy details')?.ariaDisabled).toBe('true');
  expect(screen.find('billing@alpha.test')).toBeNull();
});

test('a number is asked for until the server has it', async () => {
  const [close, remember] = [vi.fn(), vi.fn()];
  const save = vi.fn().mockRejectedValueOnce(new Error('No SIP credentials available'));
  screen = await drawOnPhone(
    <SetCallerIdModal
      show
      close={close}
      setServerCallerId={save}
      setMyAccountPhoneNumber={remember}
      readDevicePhoneNumber={async () => '+31600000000'}
      serverCallerId="+19999999999"
    />,
  );
  expect((screen.find('Mobile number') as HTMLInputElement).value).toBe('+31600000000');
  await screen.type('Mobile number', '0612345678');
  await screen.press('Save');
  expect(screen.text()).toContain('Must start with + or 00');
  expect(save).not.toHaveBeenCalled();

  await screen.type('Mobile number', ' +31612345678');
  await screen.press('Save');
  expect(screen.text()).toContain('No SIP credentials available');
  expect(close).not.toHaveBeenCalled();
  await screen.press('Save');
  expect(remember).toHaveBeenCalledWith('+31612345678');
  expect(close).toHaveBeenCalledOnce();
});

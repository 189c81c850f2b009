import { afterEach, expect, test, vi } from 'vitest';
import { pgpEngine } from '../../phone/run/pgpEngine';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import { keysOf } from '../../test/kit/people';
import { ExportPrivateKeyModal } from './ExportPrivateKeyModal';
import { GenerateKeysModal } from './GenerateKeysModal';
import { ImportPrivateKeyModal } from './ImportPrivateKeyModal';
import { RestoreKeyModal } from './RestoreKeyModal';

let screen: Drawn;
afterEach(() => screen.leave());

const isDisabled = (button: string): boolean => screen.find(button)?.ariaDisabled === 'true';

test('the export can be tried again until the key has gone out, and then says what to do with the code', async () => {
  const send = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  const dialog = (password: string): React.ReactNode => (
    <ExportPrivateKeyModal show backup close={() => undefined} password={password} exportFunc={send} />
  );
  screen = await drawOnPhone(dialog('12345'));
  expect(isDisabled('Export')).toBe(true);
  await screen.draw(dialog('012345'));
  await screen.press('Export');
  await screen.waitFor('The private key was not sent');
  await screen.press('Send by e-mail');
  await screen.press('Export');
  await screen.waitFor('Enter pincode on the other device');
  await screen.waitFor('open the app there, and export again');
  expect(screen.find('Export')).toBeNull();
  expect(send.mock.calls).toEqual([
    ['012345', true],
    ['012345', false],
  ]);
});

test('a new pair is made with the third tap', async () => {
  const [generate, close] = [vi.fn(), vi.fn()];
  screen = await drawOnPhone(<GenerateKeysModal show close={close} generateKeysFunc={generate} />);
  await screen.press('Generate new key');
  await screen.press('Replace my key');
  expect(generate).not.toHaveBeenCalled();
  await screen.press('Yes, replace it');
  expect([generate, close].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});

test('the import asks for a code once there is something to open, and ends with an OK', async () => {
  const [save, close, generate, keep] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()];
  const dialog = (privateKey: string | null, existsLocal: boolean, success = false): React.ReactNode => (
    <ImportPrivateKeyModal
      show
      close={close}
      saveFunc={save}
      generateKeysFunc={generate}
      useExistingKeysFunc={keep}
      privateKey={privateKey}
      keyDifferentOnServer={existsLocal}
      keyStatus={{ existsLocal }}
      status={success ? 'Private key imported' : ''}
      success={success}
    />
  );
  screen = await drawOnPhone(dialog(null, false));
  expect(screen.text()).toContain('On your other device, choose Private key... and Export private key...');
  expect([screen.find('Import'), screen.find("Use this device's key")]).toEqual([null, null]);

  await screen.draw(dialog('sealed', true));
  await screen.type('Code or password', '012345');
  await screen.press('Import');
  expect(save).toHaveBeenCalledExactlyOnceWith('012345');
  await screen.press("Use this device's key");
  expect(keep).toHaveBeenCalledOnce();
  await screen.press('Generate new key');
  expect(generate).not.toHaveBeenCalled();

  await screen.draw(dialog('sealed', true, true));
  expect(screen.text()).toContain('Private key imported');
  expect(screen.find('Import')).toBeNull();
  await screen.press('OK');
  expect(close).toHaveBeenCalledOnce();
});

test('a key comes back from its file with the right code only', async () => {
  const alice = keysOf('alice');
  const backup = `${alice.public}\n${await pgpEngine.encryptWithPassword(alice.private, '012345')}`;
  const [save, close] = [vi.fn(), vi.fn()];
  screen = await drawOnPhone(<RestoreKeyModal show close={close} saveFunc={save} />);
  const choose = async (content: string): Promise<void> => {
    const { answer, whenAsked } = screen.phone.controls;
    await screen.press('Choose file...');
    const file = { name: 'key.asc', type: 'text/plain', content: new TextEncoder().encode(content) };
    await screen.settle(async () => answer(await whenAsked('documents'), [file]));
  };
  await choose('my holiday');
  await screen.waitFor('my holiday');
  await screen.type('Code', '111111');
  await screen.press('Restore');
  expect(screen.text()).toContain('This is no backup of a private key');

  await choose(backup);
  await screen.waitFor('BEGIN PGP MESSAGE');
  await screen.press('Restore');
  await screen.waitFor('Incorrect code');
  await screen.type('Code', '012345');
  await screen.press('Restore');
  await expect.poll(() => close.mock.calls.length).toBe(1);
  expect(save).toHaveBeenCalledExactlyOnceWith({ public: alice.public.trim(), private: alice.private });
});

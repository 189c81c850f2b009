import { useState } from 'react';
import { Text } from 'react-native-paper';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { ConfirmActionModal } from './ConfirmActionModal';
import { darkMode } from './darkMode';
import { Dialog } from './Dialog';
import { DialogWindow } from './DialogWindow';
import { Field } from './Field';
import { InfoModal } from './InfoModal';
import { LoadingScreen } from './LoadingScreen';
import { PlatformToggle } from './PlatformToggle';
import { QRScanner } from './QRScanner';
import { showThemedAlert } from './themedAlert';
import { ThemedAlertHost } from './ThemedAlertHost';
import { useFirstField } from './useFirstField';

let screen: Drawn;
afterEach(() => screen.leave());

test('a message closes with "OK" and with the back button, and not beside it', async () => {
  const close = vi.fn();
  screen = await drawOnPhone(<InfoModal show title="Late" message="It is late." close={close} />);
  expect(screen.text()).toContain('It is late.');
  expect(screen.find('Close')).toBeNull();
  await screen.press('OK');
  await screen.settle(() => screen.phone.controls.pressBack());
  expect(close).toHaveBeenCalledTimes(2);

  await screen.draw(<InfoModal show={false} title="Late" message="It is late." close={close} />);
  expect(screen.text()).toBe('');
  await screen.settle(() => screen.phone.controls.pressBack());
  expect(close).toHaveBeenCalledTimes(2);
});

test('a choice stays open until its owner closes it', async () => {
  const [leave, dismiss] = [vi.fn(), vi.fn()];
  const actions = [{ label: 'Leave', onPress: leave, destructive: true }, { label: 'Nothing behind it' }];
  screen = await drawOnPhone(<ConfirmActionModal visible title="Leave?" actions={actions} onDismiss={dismiss} />);
  await screen.press('Leave');
  await screen.press('Nothing behind it');
  expect(leave).toHaveBeenCalledOnce();
  expect(dismiss).not.toHaveBeenCalled();
  await screen.press('Close');
  expect(dismiss).toHaveBeenCalledOnce();
  expect(screen.text()).toContain('Leave?');
});

test('the newest alert is the one on screen, and its answer may bring the next', async () => {
  screen = await drawOnPhone(<ThemedAlertHost />);
  await screen.settle(() => {
    showThemedAlert('First');
    showThemedAlert(404, undefined, [
      { text: 'Go on', onPress: () => showThemedAlert('Third', 'The last.', []) },
      { text: 'Cancel', style: 'cancel' },
    ]);
  });
  expect(screen.text()).toBe('404Go onCancel');
  await screen.press('Go on');
  expect(screen.text()).toBe('ThirdThe last.OK');
  await screen.settle(() => screen.phone.controls.pressBack());
  expect(screen.text()).toBe('');
});

test('an alert without a root screen is lost, and a failing answer closes it all the same', async () => {
  showThemedAlert('Too early');
  screen = await drawOnPhone(<ThemedAlertHost />);
  expect(screen.text()).toBe('');
  const fail = (): never => {
    throw new Error('no answer');
  };
  await screen.settle(() => showThemedAlert('Well?', '', [{ onPress: fail }]));
  await screen.press('OK');
  expect(screen.text()).toBe('');
});

test('an open dialog keeps its colours, the next one takes the new ones', async () => {
  const ground = (): string => getComputedStyle(document.querySelector('[data-testid=surface]')!).backgroundColor;
  const dialog = (visible: boolean): React.ReactNode => (
    <Dialog visible={visible} onBack={() => undefined}>
      <Text>Anything</Text>
    </Dialog>
  );
  screen = await drawOnPhone(dialog(true));
  darkMode.setMode('night');
  await screen.draw(dialog(true));
  expect(ground()).toBe('rgb(255, 255, 255)');
  await screen.draw(dialog(false));
  await screen.draw(dialog(true));
  expect(ground()).toBe('rgb(42, 42, 42)');
  darkMode.setMode('system');
});

test.each([
  ['takes the cursor', true],
  ['leaves it alone once the dialog fades out', false],
])('the first field of a dialog %s', async (_, staysOpen) => {
  const First = (): React.ReactNode => <Field ref={useFirstField()} label="Name" />;
  // No dialog fades out here: what would still be seen of it stands beside it.
  const form = (visible: boolean): React.ReactNode => (
    <>
      <DialogWindow visible={visible} onBack={() => undefined}>
        {null}
      </DialogWindow>
      <First />
    </>
  );
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  screen = await drawOnPhone(form(true));
  const focus = vi.spyOn(screen.find('Name')!, 'focus');
  await screen.settle(() => vi.advanceTimersByTime(100));
  await screen.draw(form(staysOpen));
  await screen.settle(() => vi.advanceTimersByTime(200));
  expect(focus).toHaveBeenCalledTimes(staysOpen ? 1 : 0);
});

test('a switch shows what its owner says, and asks for the opposite', async () => {
  const change = vi.fn();
  screen = await drawOnPhone(<PlatformToggle value label="Photos" onValueChange={change} />);
  await screen.press('Photos');
  expect(change).toHaveBeenCalledWith(false);
  expect(screen.find('Photos')?.ariaChecked).toBe('true');
  await screen.draw(<PlatformToggle value disabled label="Photos" onValueChange={change} />);
  await screen.press('Photos');
  expect(change).toHaveBeenCalledOnce();
  expect(screen.find('Photos')?.ariaDisabled).toBe('true');
});

test('nobody leaves while the app is busy', async () => {
  screen = await drawOnPhone(<LoadingScreen show text="Wait..." />);
  await screen.settle(() => screen.phone.controls.pressBack());
  expect(screen.text()).toContain('Wait...');
  expect(screen.phone.controls.view().place).toBe('front');
});

test('the scanner tells one code, and passes over an empty one', async () => {
  const read = vi.fn();
  screen = await drawOnPhone(<QRScanner onRead={read} />);
  const { whenAsked, answer, view } = screen.phone.controls;
  await screen.settle(async () => answer(await whenAsked('qr'), ''));
  await screen.settle(async () => answer(await whenAsked('qr'), 'beta.test'));
  expect(read.mock.calls).toEqual([[{ data: 'beta.test' }]]);
  expect(view().questions).toEqual([]);
});

test('the camera goes with the scanner', async () => {
  function Scanning(): React.ReactNode {
    const [shown, setShown] = useState(true);
    return shown ? <QRScanner onRead={() => undefined} onCancel={() => setShown(false)} /> : <Text>Closed</Text>;
  }
  screen = await drawOnPhone(<Scanning />);
  const { whenAsked, answer, view } = screen.phone.controls;
  await screen.settle(async () => answer(await whenAsked('qr'), null));
  expect(screen.text()).toBe('Closed');
  await screen.draw(<QRScanner key="again" onRead={() => undefined} />);
  await screen.settle(() => whenAsked('qr'));
  await screen.draw(null);
  expect(view().questions).toEqual([]);
});

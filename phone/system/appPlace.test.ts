import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { AppState } from '../../src/platform/app';
import type { PhoneControls } from '../controls';

test.each<[string, (controls: PhoneControls) => void, AppState, AppState]>([
  ['home', (controls) => controls.home(), 'background', 'background'],
  ['the app switcher', (controls) => controls.showAppSwitcher(), 'background', 'inactive'],
  ['the lock', (controls) => controls.lock(), 'background', 'background'],
  ['a hidden tab', (controls) => controls.setPageVisible(false), 'background', 'background'],
])('%s takes the app from the front', (_, act, ...states) => {
  for (const os of ['android', 'ios'] as const) {
    const body = memoryPhone('alice', { os });
    const { app } = startRun(body).phone;
    const heard: AppState[] = [];
    app.onState((state) => heard.push(state));
    act(body.controls);
    expect([...heard, app.state()]).toEqual(Array(2).fill(states[os === 'android' ? 0 : 1]));
  }
});

test('a link reaches the app wherever it is, once', async () => {
  let launches = 0;
  const body = memoryPhone('alice', { launch: () => launches++ });
  body.controls.openLink('nuvra://call/outgoing/bob');
  expect(launches).toBe(1);
  const run = startRun(body);
  expect(await run.phone.app.launchUrl()).toBe('nuvra://call/outgoing/bob');

  const opened: string[] = [];
  run.phone.app.onUrl(({ url }) => opened.push(url));
  body.controls.home();
  await run.phone.app.open('nuvra://conference/tea'); // the app's own link comes back to it
  expect(opened).toEqual(['nuvra://conference/tea']);
  expect(run.phone.app.state()).toBe('active');
  run.end();
  expect(await startRun(body).phone.app.launchUrl()).toBeNull();
});

test.each(['javascript:alert(1)', 'data:text/html,hi', 'file:///documents/a.html', 'intent://x', 'example.org', ''])(
  'nothing on the phone opens %j',
  async (url) => {
    const body = memoryPhone('alice');
    await expect(startRun(body).phone.app.open(url)).rejects.toThrow('Nothing on this phone opens');
    expect(body.controls.view().openedLinks).toEqual([]);
  },
);

test('the back button asks the newest handler first, and leaves the app when nobody wants it', () => {
  const body = memoryPhone('alice');
  const killed = startRun(body);
  killed.phone.app.onBack(() => expect.fail('a dead app is not asked'));
  killed.end();

  const { app } = startRun(body).phone;
  const asked: string[] = [];
  app.onBack(() => asked.push('screen') > 9);
  const dialog = app.onBack(() => asked.push('dialog') > 0);
  body.controls.pressBack();
  expect([asked, app.state()]).toEqual([['dialog'], 'active']);
  dialog.remove();
  body.controls.pressBack();
  expect([asked, app.state()]).toEqual([['dialog', 'screen'], 'background']);
});

test("from its page in the phone's settings the way back leads to the app", async () => {
  const body = memoryPhone('alice');
  const { app, permissions } = startRun(body).phone;
  app.onBack(() => expect.fail('the app is behind'));
  await permissions.openSettings();
  expect(app.state()).toBe('background');
  body.controls.setPermission('camera', 'blocked');
  body.controls.pressBack();
  expect([app.state(), await permissions.check('camera')]).toEqual(['active', 'blocked']);
});

test('the keyboard fits the screen, and leaves with the app', () => {
  const body = memoryPhone('alice');
  const { keyboard } = startRun(body).phone;
  const heard: unknown[] = [];
  keyboard.onShow(({ height, top }) => heard.push([height, top]));
  keyboard.onHide(() => heard.push('hidden'));
  body.controls.showKeyboard();
  body.controls.rotate();
  body.controls.home();
  body.controls.showKeyboard();
  expect(heard).toEqual([[300, 544], [195, 195], 'hidden']);
});

test('a notification that is tapped on the locked phone or in the tray shows the app', async () => {
  const body = memoryPhone('alice');
  const { app, notifications } = startRun(body).phone;
  const { controls } = body;
  for (const cover of [controls.lock, () => controls.openTray(true)]) {
    await notifications.display({ id: 'news', title: 'Bob', body: 'Lunch?' });
    cover();
    controls.tapNotification('news');
    expect(app.state()).toBe('active');
    expect(controls.view()).toMatchObject({ isTrayOpen: false, isLocked: false, notifications: [] });
  }
});

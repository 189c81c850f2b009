import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { memoryGround } from '../memory/memoryGround';
import { PhoneBody } from '../PhoneBody';

const photo = { name: '..\\my photo.jpg', type: 'image/jpeg', content: new Uint8Array([1, 2, 3]), width: 4, height: 3 };

test('a permission is asked for once, and remembered for as long as the phone lives', async () => {
  const ground = memoryGround();
  const { deployment } = startRun(memoryPhone('any')).phone;
  const body = new PhoneBody(ground, { name: 'alice', deployment });
  const { permissions } = startRun(body).phone;
  const answers = Promise.all([permissions.request('camera'), permissions.request('camera')]);
  const question = await body.controls.whenAsked('permission');
  expect(body.controls.view().questions).toHaveLength(1);
  body.controls.answer(question, 'blocked');
  expect(await answers).toEqual(['blocked', 'blocked']);

  const switchedOnAgain = startRun(new PhoneBody(ground, { name: 'alice', deployment })).phone;
  expect(await switchedOnAgain.permissions.request('camera')).toBe('blocked');
});

test('what the browser refuses is blocked, whatever the phone allows', async () => {
  const refuses = async (device: string): Promise<boolean> => device === 'camera';
  const { permissions } = startRun(memoryPhone('alice', {}, { ...memoryGround(), refuses })).phone;
  const answers = (['camera', 'microphone', 'contacts'] as const).map((one) => permissions.request(one));
  expect([await permissions.check('camera'), ...(await Promise.all(answers))]).toEqual([
    'blocked',
    'blocked',
    'granted',
    'granted',
  ]);
});

test('a picked photo is a copy that belongs to the app', async () => {
  const body = memoryPhone('alice');
  const { pickers, files } = startRun(body).phone;
  const picking = pickers.library({ mediaType: 'photo', includeBase64: true });
  body.controls.answer(await body.controls.whenAsked('library'), [photo, photo]);
  const [first, second] = (await picking).assets!;
  expect(first).toMatchObject({
    fileName: 'my photo.jpg',
    fileSize: 3,
    fileType: 'image/jpeg',
    width: 4,
    base64: 'AQID',
  });
  await files.remove(first!.uri);
  expect(await files.readBytes(second!.uri)).toEqual(photo.content);
});

test('closing a picker or a sheet picks and shares nothing', async () => {
  const body = memoryPhone('alice');
  const { pickers, sharing } = startRun(body).phone;
  const { answer, whenAsked } = body.controls;
  const outcomes = [
    pickers.camera({ mediaType: 'photo' }),
    pickers.documents({}).catch((error: Error & { code: string }) => error.code),
    sharing.share({ message: 'hello' }).catch((error: Error) => error.message),
  ];
  answer(await whenAsked('camera'), null);
  answer(await whenAsked('documents'), null);
  answer(await whenAsked('share'), false);
  expect(await Promise.all(outcomes)).toEqual([{ didCancel: true }, 'DOCUMENT_PICKER_CANCELED', 'User did not share']);
});

test('the back button closes what stands above the app, but not what must be answered', async () => {
  const body = memoryPhone('alice', { permissions: 'denied' });
  const { alert, app, permissions, sharing } = startRun(body).phone;
  app.onBack(() => expect.fail('the app is behind'));
  const kinds = (): string[] => body.controls.view().questions.map(({ kind }) => kind);
  void permissions.request('contacts');
  await body.controls.whenAsked('permission');
  alert.show('Title', 'Text', [], { cancelable: true });
  void sharing.share({}).catch(() => undefined);
  for (const left of [['permission', 'alert'], ['permission'], ['permission']]) {
    body.controls.pressBack();
    expect(kinds()).toEqual(left);
  }
});

test('the questions of a killed app go with it', async () => {
  const body = memoryPhone('alice');
  const run = startRun(body);
  run.phone.alert.show('Title', 'Text', [{ text: 'Yes', onPress: () => expect.fail('nobody is there to hear it') }]);
  const question = await body.controls.whenAsked('alert');
  run.end();
  expect(body.controls.view().questions).toEqual([]);
  body.controls.answer(question, 0);
});

test('what others share reaches a closed app when it starts, and a running one at once', async () => {
  const body = memoryPhone('alice');
  await body.controls.shareIntoApp({ files: [photo] });
  const { sharing, files, events } = startRun(body).phone;
  const share = await sharing.launchShare();
  expect(share).toMatchObject({ type: 'image/jpeg', items: [{ fileName: photo.name }] });
  expect(await files.readBytes(share!.uri!)).toEqual(photo.content);
  sharing.forgetShare();
  expect(await sharing.launchShare()).toBeNull();

  const heard: unknown[] = [];
  events.on('ShareIntentReceived', (event) => heard.push(event));
  await body.controls.shareIntoApp({ text: 'https://example.org', subject: 'Look' });
  expect(heard).toMatchObject([{ text: 'https://example.org', subject: 'Look', uri: null }]);
});

test('on iOS a running app finds what others share when it comes back to the front', async () => {
  const body = memoryPhone('alice', { os: 'ios' });
  const { app, files, modules } = startRun(body).phone;
  const group = modules.SharedDataModule!;
  const found: string[] = [];
  const look = async (): Promise<void> => {
    for (const { path } of await files.list(await group.appGroupContainerPath()))
      found.push(await files.readText(path));
  };
  app.onState((state) => void (state === 'active' ? look() : group.purgeAppGroupContainer()));
  await body.controls.shareIntoApp({ text: 'Look' });
  await expect.poll(() => found).toEqual(['Look']);
});

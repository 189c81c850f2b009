import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';

test('Android asks each time, and takes the screen back when the app is closed', async () => {
  const body = memoryPhone('alice');
  const { phone, end } = startRun(body);
  const refused = phone.webrtc!.getDisplayMedia();
  body.controls.answer(await body.controls.whenAsked('capture'), false);
  await expect(refused).rejects.toMatchObject({ name: 'NotAllowedError' });
  expect([body.controls.view().capture, phone.webrtc!.showBroadcastPicker]).toEqual([null, null]);

  const opening = phone.webrtc!.getDisplayMedia();
  body.controls.answer(await body.controls.whenAsked('capture'), true);
  const [track] = (await opening).getVideoTracks() as [MediaStreamTrack];
  expect(track.getSettings()).toMatchObject(body.controls.view().size);
  await expect.poll(() => body.controls.view().capture).toBe('running');
  end();
  expect([body.controls.view().capture, track.readyState]).toEqual([null, 'ended']);
});

test('on iOS the picture waits for the broadcast, which only its user ends', async () => {
  const body = memoryPhone('bob', { os: 'ios' });
  const { controls } = body;
  const { webrtc } = startRun(body).phone;
  const [track] = (await webrtc!.getDisplayMedia()).getVideoTracks() as [MediaStreamTrack];
  expect([controls.view().capture, track.readyState]).toEqual(['waiting', 'live']);
  webrtc!.showBroadcastPicker!();
  controls.answer(await controls.whenAsked('broadcast'), true);
  await expect.poll(() => controls.view().capture).toBe('running');
  track.stop();
  expect(controls.view().capture).toBe('running');
  webrtc!.showBroadcastPicker!();
  const sheet = await controls.whenAsked('broadcast');
  expect(sheet.asked).toEqual({ isRunning: true });
  controls.answer(sheet, true);
  await expect.poll(() => controls.view().capture).toBeNull();
});

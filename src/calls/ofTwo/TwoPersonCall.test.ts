// @vitest-environment node
import { expect, test, vi } from 'vitest';
import { type FakeCall, fakeCall } from '../../../test/fakeCall';
import { fakeCallHost } from '../../../test/fakeCallHost';
import { memoryPhone, startRun } from '../../../test/memoryPhone';
import { phone, usePhone } from '../../platform/phone';
import { TwoPersonCall } from './TwoPersonCall';

usePhone(startRun(memoryPhone('calls')).phone);

const openMedia = (): Promise<MediaStream> => phone.webrtc!.getUserMedia({ audio: true });
const ringing = (): FakeCall => fakeCall({ state: 'incoming', direction: 'incoming', answer: vi.fn() });

test('a call is placed once: when the user wants it, there is a microphone and the server knows the phone', async () => {
  const host = fakeCallHost();
  const target = '+31 20 765 43 21@alpha.test';
  const call = TwoPersonCall.dialled(host, { id: 'one', target, video: false, atOnce: false });
  const localMedia = await openMedia();
  Object.assign(host.state, { localMedia });
  call.proceed();
  Object.assign(host.state, { registrationState: 'registering' });
  call.confirmStart();
  expect(host.state.account!.call).not.toHaveBeenCalled();
  Object.assign(host.state, { registrationState: 'registered' });
  call.proceed();
  call.proceed();
  expect(host.state.account!.call).toHaveBeenCalledExactlyOnceWith(
    '0031207654321@alpha.test',
    expect.objectContaining({
      id: 'one',
      localStream: localMedia,
      headers: expect.arrayContaining([{ name: 'X-Nuvra-Device-Id', value: 'device' }]) as unknown,
    }),
  );
});

test('an accepted call is answered once, as soon as there is a microphone; offered anew, it is answered anew', async () => {
  const host = fakeCallHost();
  const [first, again] = [ringing(), ringing()];
  const call = TwoPersonCall.accepted(host, first, { video: false, asksForCamera: false });
  call.proceed();
  expect(first.answer).not.toHaveBeenCalled();
  Object.assign(host.state, { localMedia: await openMedia() });
  call.proceed();
  call.proceed();
  expect(first.answer).toHaveBeenCalledTimes(1);
  call.take(again);
  call.proceed();
  expect(again.answer).toHaveBeenCalledTimes(1);
});

test('an answer that fails ends the call', async () => {
  const host = fakeCallHost();
  const broken = ringing();
  vi.mocked(broken.answer).mockImplementation(() => {
    throw new Error('Invalid state for answering session');
  });
  Object.assign(host.state, { localMedia: await openMedia() });
  TwoPersonCall.accepted(host, broken, { video: false, asksForCamera: false }).proceed();
  expect(host.hangupCall).toHaveBeenCalledExactlyOnceWith('one', 'answer_failed');
});

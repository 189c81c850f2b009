import { createRef } from 'react';
import { afterEach, expect, type Mock, test, vi } from 'vitest';
import { person } from '../../../../test/chatOnPhone';
import { type Drawn, drawOnPhone } from '../../../../test/drawOnPhone';
import { memoryPhone } from '../../../../test/memoryPhone';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { phone } from '../../../platform/phone';
import { AudioRecorder, type AudioRecorderProps } from './AudioRecorder';
import type { AudioPlayback } from './audioMessages';
import { KeptMemos } from './keptMemos';

let screen: Drawn;
afterEach(async () => {
  vi.useRealTimers();
  await screen.leave();
});

const done = async (): Promise<void> => undefined;

interface Home {
  recorder: AudioRecorder;
  sendMessage: Mock;
  sendConsumedMessage: Mock;
  postSystemNotification: Mock;
  /** A person's chat; null: another screen has taken the place of this one. */
  show(name: string | null): Promise<void>;
  start(): Promise<void>;
}

async function atHome(more: Partial<AudioRecorderProps> = {}): Promise<Home> {
  const ref = createRef<AudioRecorder>();
  const told = {
    sendMessage: vi.fn(async () => true),
    sendConsumedMessage: vi.fn(done),
    postSystemNotification: vi.fn(),
  };
  const props: AudioRecorderProps = {
    selectedContact: person('bob'),
    isLandscape: false,
    keptMemos: new KeptMemos(),
    requestMicPermission: async () => true,
    refreshMicPermission: done,
    file2ChatMessage: async (path, address) =>
      ({ _id: 't1', metadata: { transfer_id: 't1', path, receiver: { uri: address } } }) as unknown as ChatMessage,
    sendPeaksMessage: done,
    vibrate: () => undefined,
    onStateChange: () => undefined,
    ...told,
    ...more,
  };
  const ground = memoryPhone('alice');
  ground.controls.setPermission('microphone', 'granted');
  screen = await drawOnPhone(<AudioRecorder ref={ref} {...props} />, ground);
  return {
    ...told,
    get recorder() {
      return ref.current!;
    },
    async show(name) {
      await screen.draw(name ? <AudioRecorder ref={ref} {...props} selectedContact={person(name)} /> : null);
    },
    async start() {
      await screen.settle(() => ref.current!.recordAudio());
      await screen.press('Start recording');
      await screen.waitFor('Recording audio');
      await screen.waitFor('00:00');
    },
  };
}

const later = (ms: number): Promise<void> => new Promise((over) => setTimeout(over, ms));

test('a double tap on the stop button leaves the memo to be heard, and the first press on what follows sends it', async () => {
  const { recorder, sendMessage, start } = await atHome();
  await start();
  const stopping = recorder.recordAudio();
  await screen.settle(() => Promise.all([recorder.recordAudio(), recorder.sendAudioFile(), later(200)]));
  await screen.settle(() => Promise.all([recorder.recordAudio(), recorder.sendAudioFile(), stopping]));
  expect(screen.text()).toContain('Audio recording ready');
  expect(sendMessage).not.toHaveBeenCalled();
  await screen.settle(() => Promise.all([recorder.sendAudioFile(), recorder.sendAudioFile()]));
  expect(sendMessage).toHaveBeenCalledTimes(1);
  expect(screen.text()).not.toContain('Audio recording ready');
});

test('a call that comes just after the stop button was pressed takes no memo away', async () => {
  const { recorder, show, start } = await atHome();
  await start();
  const stopping = recorder.recordAudio();
  await screen.settle(() => later(200));
  await screen.settle(() => phone.events.emit('NuvraCallStarting'));
  await show(null);
  await stopping;
  await show('bob');
  await screen.waitFor('Audio recording ready');
});

test('a memo that could not be sent waits on', async () => {
  const { postSystemNotification, recorder, start } = await atHome({ sendMessage: async () => false });
  await start();
  await screen.settle(() => recorder.recordAudio());
  await screen.settle(() => recorder.sendAudioFile());
  expect(postSystemNotification).toHaveBeenCalledWith('The file could not be sent');
  expect(screen.text()).toContain('Audio recording ready');
});

test('who has talked in vain is told so', async () => {
  const { postSystemNotification, recorder, start } = await atHome();
  await start();
  vi.spyOn(phone.recorder, 'stopRecording').mockRejectedValue(new Error('No space left on device'));
  await screen.settle(() => recorder.recordAudio());
  expect(postSystemNotification).toHaveBeenCalledWith('The recording could not be saved');
  expect(screen.text()).not.toContain('Audio recording');
});

test('what a call interrupts waits in its chat, and nowhere else', async () => {
  const { show, start } = await atHome();
  await start();
  await screen.settle(() => phone.events.emit('NuvraCallStarting'));
  await show(null);
  await show('carol');
  await later(50);
  expect(screen.text()).not.toContain('Audio recording ready');
  await show('bob');
  await screen.waitFor('Audio recording ready');
  await show('carol');
  await show('bob');
  await screen.waitFor('Audio recording ready');
});

test.each(['recorded', 'recording'])(
  'what is %s waits in its chat while the user looks into another',
  async (state) => {
    const { recorder, show, start } = await atHome();
    await start();
    if (state === 'recorded') await screen.settle(() => recorder.recordAudio());
    await show('carol');
    await later(50);
    expect(screen.text()).not.toContain('Audio recording');
    await show('bob');
    await screen.waitFor('Audio recording ready');
  },
);

test('a microphone that opens too late records neither for the next chat nor into a call', async () => {
  const { recorder, show } = await atHome();
  let open = (): void => undefined;
  const record = vi.spyOn(phone.recorder, 'record');
  const slow = new Promise<void>((opened) => (open = opened));
  record.mockImplementationOnce(() => slow);
  const stop = vi.spyOn(phone.recorder, 'stopRecording').mockResolvedValue('');
  await screen.settle(() => recorder.recordAudio());
  await screen.press('Start recording');
  await screen.waitFor('Starting…');
  await show('carol');
  await screen.settle(() => open());
  await expect.poll(() => stop.mock.calls.length).toBe(1);
  expect(screen.text()).not.toContain('Recording audio');
});

test('a voice message plays from where it was left, tells each quarter, and closes by itself', async () => {
  const { recorder, sendConsumedMessage } = await atHome();
  const path = `${phone.files.documents}/memo.m4a`;
  await phone.files.writeText(path, '\0\0\0\0ftypM4A 0.5');
  const transfer = { transfer_id: 't1' };
  const message = { path, title: 'Voice message', createdAt: null, peaks: { l: [9], r: [] }, spectrum: null, transfer };
  await screen.settle(() =>
    recorder.playMessageAudio({ ...message, durationSec: 0.5, position: 40 } as unknown as AudioPlayback),
  );
  expect(screen.text()).toContain('Voice message');
  await expect
    .poll(() => sendConsumedMessage.mock.calls.map(([, percent]) => Math.floor(percent / 25)))
    .toEqual([1, 2, 3, 4]);
  await screen.settle(() => later(20));
  expect(screen.find('Play')).not.toBeNull();
  await screen.settle(() => recorder.stopMessageAudio());
  expect(screen.text()).not.toContain('Voice message');
});

test('a memo plays from where its knob was put before', async () => {
  const { recorder, start } = await atHome();
  await start();
  await screen.settle(() => recorder.recordAudio());
  await screen.waitFor('Audio recording ready');
  const seek = vi.spyOn(phone.recorder, 'seek');
  await screen.settle(() => recorder.controls.onSeek(50));
  expect(seek).not.toHaveBeenCalled();
  await screen.press('Play');
  await expect.poll(() => seek.mock.calls.length).toBe(1);
  expect(seek.mock.calls[0]![0]).toBeGreaterThan(0);
});

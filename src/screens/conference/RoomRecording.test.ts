// @vitest-environment node
import { expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../../test/memoryPhone';
import { RoomVisit } from '../../conference/visit/RoomVisit';
import type { VisitHost } from '../../conference/visit/VisitHost';
import { registerApp } from '../../core/ui/accountSettingsBridge';
import { ConferenceCall, type JoiningAccount } from '../../nuvrartc/ConferenceCall';
import { phone, usePhone } from '../../platform/phone';
import { RoomRecording } from './RoomRecording';

usePhone(startRun(memoryPhone('recordings')).phone);

const OWN = 'alice@alpha.test';

async function sitInRoom(): Promise<RoomVisit> {
  const accountSetting: Record<string, Record<string, unknown>> = { disclaimers: {} };
  registerApp({
    state: { accountSetting },
    setAccountSetting: async (path, value) => (accountSetting['disclaimers']![path.split('.')[1]!] = value),
  });
  const account = { id: OWN, _confCalls: new Map(), _sendRequest: vi.fn() } as unknown as JoiningAccount;
  const conference = new ConferenceCall(account);
  const localStream = await phone.webrtc!.getUserMedia({ audio: true });
  conference._initialize('tea@conference.alpha.test', { localStream, audio: true, video: true });
  const host = {
    state: { accountId: OWN },
    getMessages: async () => [],
    saveConferenceMessage: vi.fn(),
    postSystemNotification: vi.fn(),
  } as unknown as VisitHost;
  return new RoomVisit(conference, host, { video: false, asksForCamera: false, invited: [] });
}

const recordingsLeft = async (): Promise<string[]> =>
  (await phone.files.list(phone.files.documents)).map(({ name }) => name).filter((name) => /recording/.test(name));

test('a room is recorded once its user has agreed, and the recording lies in its chat', async () => {
  const visit = await sitInRoom();
  const recording = new RoomRecording(visit);
  recording.toggle();
  expect(recording.phase).toBe('asking');
  await recording.agree();
  expect(recording.phase).toBe('recording');
  await recording.stop();
  const [saved] = visit.chat.messages.filter(({ metadata }) => metadata.call_recording);
  expect(saved).toMatchObject({
    text: 'Conference recording',
    direction: 'outgoing',
    metadata: { peaks: { l: [10, 20] } },
  });
  expect(await phone.files.readText(saved!.metadata.local_url!)).toBe('OggS');
  expect(await recordingsLeft()).toEqual([]);
  expect(visit.chat.messages.some(({ text }) => text?.startsWith('Conference recording saved (0s)'))).toBe(true);
});

test('who has recorded a room for nothing hears it', async () => {
  const visit = await sitInRoom();
  const recording = new RoomRecording(visit);
  await recording.agree();
  vi.spyOn(phone.callRecorder!, 'stopConference').mockRejectedValueOnce(new Error('No space left'));
  await recording.stop();
  expect(visit.host.postSystemNotification).toHaveBeenCalledWith('The recording could not be saved');
  expect(visit.chat.messages.filter(({ metadata }) => metadata.call_recording)).toEqual([]);
});

test('nothing is recorded any more once the conference is over, even while it starts', async () => {
  const visit = await sitInRoom();
  const recording = new RoomRecording(visit);
  recording.toggle();
  const leave = recording.subscribe(() => {
    if (recording.phase !== 'starting') return;
    leave();
    visit.conference.emit('stateChanged', 'established', 'terminated', { id: 'one' });
  });
  await recording.agree();
  expect(recording.phase).toBe('idle');
  expect(await phone.callRecorder!.addConferenceRemote!(1, 'track', 'bob')).toBe(false);
});

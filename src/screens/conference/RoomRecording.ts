import type { RoomVisit } from '../../conference/visit/RoomVisit';
import { conferenceRecordingDisclaimer } from '../../core/ui/disclaimers';
import { Belongings } from '../../foundation/belongings';
import type { ChatMessage } from '../../foundation/chatMessage';
import { FILE } from '../../foundation/contentTypes';
import { beautyFileNameForBubble, RECORDING_NOT_SAVED } from '../../foundation/fileCaptions';
import { timestampedLog } from '../../foundation/log';
import { pathSegment } from '../../foundation/pathSegment';
import { withEach } from '../../conference/visit/withEach';
import { phone } from '../../platform/phone';
import { CallRecorder, type RecordingResult } from '../call/recording/CallRecorder';

/** A recording of everybody in the room, from the tap until it lies in the room's chat. It ends with the conference. */
export class RoomRecording {
  /** "asking": the user has never agreed to what recording can mean. */
  phase: 'idle' | 'asking' | 'starting' | 'recording' = 'idle';
  private startedAt = 0;
  private readonly listeners = new Set<() => void>();

  private owned = new Belongings();

  constructor(private readonly visit: RoomVisit) {}

  readonly read = (): RoomRecording['phase'] => this.phase;
  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  readonly toggle = (): void => {
    if (this.phase === 'recording') void this.stop();
    else if (this.phase === 'idle') void this.start();
  };

  readonly agree = async (): Promise<void> => {
    await conferenceRecordingDisclaimer.setAcknowledged();
    timestampedLog('[disclaimer] user agreed to conference recording disclaimer');
    this.become('idle');
    await this.start();
  };

  readonly decline = (): void => {
    timestampedLog('[disclaimer] user declined conference recording disclaimer');
    this.become('idle');
  };

  /** Also while it starts: nothing goes on unseen. */
  async stop(): Promise<void> {
    const { phase } = this;
    if (phase !== 'recording' && phase !== 'starting') return this.become('idle');
    this.become('idle');
    this.owned.release();
    this.owned = new Belongings();
    if (phase === 'starting') return;
    await this.finish();
  }

  private async start(): Promise<void> {
    if (!conferenceRecordingDisclaimer.readAcknowledged()) return this.become('asking');
    const { conference } = this.visit;
    const ending = phone.device.os === 'ios' ? 'm4a' : 'ogg';
    const path = `${phone.files.documents}/nuvra-conf-recording-${Date.now()}.${ending}`;
    this.become('starting');
    this.visit.owned.add(() => void this.stop());
    try {
      const answer = await CallRecorder.startConference(conference, conference.participants, path);
      if (!answer || answer === 'not_implemented') throw new Error('The phone records no conferences');
      this.startedAt = Date.now();
      if (this.read() !== 'starting') return await this.finish(); // the conference is over
      this.become('recording');
      timestampedLog('[conference] [recorder] started:', path, 'initial participants=', conference.participants.length);
      this.follow();
    } catch (error) {
      console.log('[conference] [recorder] start failed:', (error as Error).message);
      this.become('idle');
    }
  }

  /** Whoever comes later is heard too, as soon as their sound is there. */
  private follow(): void {
    withEach(this.visit.conference, this.owned, (participant) => {
      const add = (): void => {
        if (this.phase === 'recording') void CallRecorder.addConferenceParticipant(participant);
      };
      participant.on('streamAdded', add);
      add();
      return () => {
        participant.off('streamAdded', add);
        if (this.phase === 'recording') void CallRecorder.removeConferenceParticipant(participant);
      };
    });
  }

  private async finish(): Promise<void> {
    const seconds = Math.floor((Date.now() - this.startedAt) / 1000);
    const result = await CallRecorder.stopConference().catch((error: Error) => {
      console.log('[conference] [recorder] stop failed:', error.message);
      return null;
    });
    timestampedLog('[conference] [recorder] stopped:', result?.path, `duration ${seconds} s peaks=${!!result?.peaks}`);
    const { host, room } = this.visit;
    const message = result?.path ? await recordingMessage(this.visit, result, seconds) : null;
    if (!message || (await host.saveConferenceMessage(room, message)) === 'failed')
      return host.postSystemNotification(RECORDING_NOT_SAVED);
    this.visit.chat.put([message]);
    this.visit.chat.note(`Conference recording saved (${lengthText(seconds)})`);
  }

  private become(phase: RoomRecording['phase']): void {
    this.phase = phase;
    for (const listener of this.listeners) listener();
  }
}

export const lengthText = (seconds: number): string =>
  seconds >= 60 ? `${Math.floor(seconds / 60)}m ${seconds % 60}s` : `${seconds}s`;

/** Null when there is no file. One that can't be moved stays where it is, and its message names that place. */
async function recordingMessage(
  { conference, host, room }: RoomVisit,
  { path, peaks }: RecordingResult,
  seconds: number,
): Promise<ChatMessage | null> {
  const source = path!.replace(/^file:\/\//, '');
  const id = phone.crypto.uuid();
  const filename = source.split('/').at(-1)!.replace(/[\s:]/g, '_');
  const { accountId: account } = host.state;
  const folder = [phone.files.documents, ...[account, room, id].map(pathSegment)].join('/');
  let place = `${folder}/${filename}`;
  try {
    await phone.files.makeFolder(folder);
    await phone.files.move(source, place);
  } catch (error) {
    console.log('[conference] [recorder] the file stays at', source, (error as Error).message);
    place = source;
  }
  const stat = await phone.files.stat(place).catch(() => null);
  if (!stat) return null;
  const metadata = {
    path: place,
    local_url: place,
    filename,
    sender: { uri: account, displayName: conference.localIdentity.displayName || account },
    receiver: { uri: room },
    transfer_id: id,
    direction: 'outgoing' as const,
    filesize: stat.size,
    filetype: /\.(?:ogg|opus)$/i.test(filename) ? 'audio/ogg' : 'audio/mp4',
    duration: seconds,
    call_recording: true,
    is_conference: true,
    ...(peaks && { peaks }),
  };
  return {
    _id: id,
    key: id,
    text: beautyFileNameForBubble(metadata),
    metadata,
    createdAt: new Date(),
    direction: 'outgoing',
    contentType: FILE,
    audio: place,
    sent: true,
    user: { _id: account, name: metadata.sender.displayName },
  };
}

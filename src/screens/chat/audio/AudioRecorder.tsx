import { Component, type ReactNode } from 'react';
import type { Contact } from '../../../contacts/contact';
import { spectrumRecorder } from '../../../core/ui/audio/spectrumRecorder';
import type { Microphone } from '../../../foundation/audioDeviceNames';
import { Belongings } from '../../../foundation/belongings';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { FILE } from '../../../foundation/contentTypes';
import { RECORDING_NOT_SAVED } from '../../../foundation/fileCaptions';
import type { FileTransferMetadata } from '../../../foundation/fileTransferMetadata';
import { timestampedLog } from '../../../foundation/log';
import { phone } from '../../../platform/phone';
import type { Subscription } from '../../../platform/subscription';
import { isSameContact } from '../../home/homeRules';
import type { AudioPlayback } from './audioMessages';
import { type KeptMemos, placeForMemo, removeMemo, type VoiceMemo } from './keptMemos';
import { ArmedPanel, RecordingPanel, WaitingPanel } from './MemoPanels';
import { type LevelSample, loudness, memoPeaks } from './memoPeaks';
import { giveBackInput, listInputs, preferredInput, type RecordInput, startMemo } from './memoStart';
import { MessagePlayer } from './MessagePlayer';
import { silence, SoundPlayer, type SoundState } from './SoundPlayer';

/** So long the stop button stays after a recording has ended: the second tap of two must not hit what takes its place. */
const DOUBLE_TAP_MS = 350;
const CLOSES_AFTER_MS = 5000;

/** What the home screen shows its own buttons by. */
export interface RecorderState {
  recording: boolean;
  /** Ready to record, with the input chosen. */
  recordArmed: boolean;
  previewRecording: boolean;
  playRecording: boolean;
  /** A received voice message plays. */
  msgPlaybackActive: boolean;
  /** A finished memo that waits to be sent or thrown away. */
  recordingFile: string | null;
}

export interface AudioRecorderProps {
  selectedContact: Contact | null;
  isLandscape: boolean;
  /** Where memos wait while a call or another chat is on the screen. */
  keptMemos: KeptMemos;
  requestMicPermission(origin: string): Promise<boolean>;
  refreshMicPermission(): Promise<void>;
  file2ChatMessage(path: string, address: string): Promise<ChatMessage | null>;
  sendMessage(address: string, message: ChatMessage, contentType?: string): Promise<boolean>;
  sendPeaksMessage(
    address: string,
    id: string,
    peaks: { l: number[]; r: number[]; spectrum?: NonNullable<VoiceMemo['spectrum']> },
  ): Promise<void>;
  sendConsumedMessage(transfer: FileTransferMetadata, percent: number): Promise<void>;
  postSystemNotification(text: string): void;
  vibrate(): void;
  onStateChange(report: RecorderState): void;
}

type Phase =
  | { name: 'idle' }
  | { name: 'armed' | 'starting'; inputs: readonly RecordInput[]; input: RecordInput }
  | { name: 'recording'; input: Microphone }
  | { name: 'waiting'; memo: VoiceMemo };

interface State {
  phase: Phase;
  level: number;
  elapsedMs: number;
  /** The voice message that fills the screen; else what plays is the memo that waits. */
  message: AudioPlayback | null;
  sound: SoundState;
  /** Where the user holds the knob, in percent. */
  dragged: number | null;
  playRecording: boolean;
}

/** A running recording, and whose it is. */
interface Recording {
  path: string;
  address: string;
  startedAt: number;
  samples: LevelSample[];
  elapsedMs: number;
}

const idle: Phase = { name: 'idle' };

/** Records voice memos for the open chat, and plays the voice messages that are in it. */
export class AudioRecorder extends Component<AudioRecorderProps, State> {
  override state: State = {
    phase: idle,
    level: 0,
    elapsedMs: 0,
    message: null,
    sound: silence,
    dragged: null,
    playRecording: false,
  };
  private readonly owned = new Belongings();
  /** Another one begins with each start, another chat and each call: whoever has waited asks whether it is still theirs. */
  private attempt = {};
  private recording: Recording | null = null;
  private watching: Subscription | null = null;
  /** One that is being written: whether it waits in its chat, wherever the user is by then. */
  private ending: { isKept: boolean } | null = null;
  private readonly sending = new Set<VoiceMemo>();
  private toggledAt = 0;
  private heard = 0;
  private cancelClosing = (): void => undefined;
  private readonly player = new SoundPlayer(
    (sound) => this.soundChanged(sound),
    () => this.soundEnded(),
  );

  override componentDidMount(): void {
    this.owned.add(phone.events.on('NuvraCallStarting', () => this.callStarts()));
    this.owned.add(() => this.watching?.remove());
    this.watchKeptMemos();
    this.owned.add(
      phone.recorder.onRecording(({ level, position }) => {
        if (!this.recording) return;
        const share = loudness(level);
        this.recording.samples.push({ t: Date.now(), v: Math.round(255 * share) });
        this.recording.elapsedMs = Math.max(0, Math.floor(position) || 0);
        this.setState({ level: share, elapsedMs: this.recording.elapsedMs });
      }),
    );
    this.showKeptMemo();
  }

  override componentDidUpdate(former: AudioRecorderProps, before: State): void {
    if (former.keptMemos !== this.props.keptMemos) this.watchKeptMemos(); // another account's
    if (!isSameContact(former.selectedContact, this.props.selectedContact)) {
      this.keepMemo(former);
      this.reset();
    }
    const [then, now] = [reportOf(before), reportOf(this.state)];
    if ((Object.keys(now) as (keyof RecorderState)[]).some((name) => now[name] !== then[name]))
      this.props.onStateChange(now);
  }

  /** The home screen goes when a call takes its place: what is recorded waits in its chat. */
  override componentWillUnmount(): void {
    this.attempt = {};
    this.player.stop();
    this.keepMemo();
    this.owned.release();
  }

  /** The one button: it gets ready, records, stops, and throws away. */
  async recordAudio(): Promise<void> {
    if (this.ending) return;
    const { name } = this.state.phase;
    if (name === 'recording') return this.stopRecording();
    if (name === 'waiting') return this.deleteAudio();
    if (name === 'armed') return this.startArmedRecording();
    if (name === 'starting') return;
    const { refreshMicPermission, requestMicPermission } = this.props;
    const attempt = this.beginAttempt();
    const isAllowed = await requestMicPermission('recordAudio');
    void refreshMicPermission();
    if (!isAllowed || this.attempt !== attempt) return;
    const inputs = await listInputs();
    if (this.attempt === attempt) this.setState({ phase: { name: 'armed', inputs, input: preferredInput(inputs) } });
  }

  private beginAttempt(): object {
    this.attempt = {};
    return this.attempt;
  }

  private readonly selectRecordInput = (input: RecordInput): void =>
    this.setState(({ phase }) => (phase.name === 'armed' ? { phase: { ...phase, input } } : null));

  private readonly cancelArming = (): void => {
    this.attempt = {};
    this.setState({ phase: idle });
  };

  private readonly startArmedRecording = async (): Promise<void> => {
    const { phase } = this.state;
    const address = this.props.selectedContact?.uri;
    if (phase.name !== 'armed' || !address) return;
    const attempt = this.beginAttempt();
    this.setState({ phase: { ...phase, name: 'starting' } });
    let path: string | null = null;
    try {
      path = await placeForMemo();
      const input = await startMemo(path, phase.input, () => this.attempt === attempt);
      if (!input) return removeMemo(path);
      this.recording = { path, address, startedAt: Date.now(), samples: [], elapsedMs: 0 };
      this.setState({ phase: { name: 'recording', input }, level: 0, elapsedMs: 0 });
      this.props.vibrate();
    } catch (error) {
      const { code, message, stack } = error as Error & { code?: unknown };
      console.log('[recorder] the recording did not start:', message, code ?? '', stack);
      if (path) removeMemo(path);
      if (this.attempt === attempt) this.setState({ phase: { ...phase, name: 'armed' } });
    }
  };

  private async stopRecording(): Promise<void> {
    const attempt = this.beginAttempt();
    this.setState({ level: 0 });
    const memo = await this.endRecording(false, DOUBLE_TAP_MS);
    if (this.attempt === attempt) this.setState({ phase: memo ? { name: 'waiting', memo } : idle });
    else if (memo && !this.props.keptMemos.has(memo)) removeMemo(memo.path);
  }

  /** Null when nothing came of it. */
  private async endRecording(isKept: boolean, restMs = 0, { keptMemos } = this.props): Promise<VoiceMemo | null> {
    const ended = this.recording;
    this.recording = null;
    if (!ended) return null;
    const ending = { isKept };
    this.ending = ending;
    const { address, elapsedMs, path, samples, startedAt } = ended;
    try {
      const [, spectrum] = await Promise.all([
        phone.recorder.stopRecording(),
        spectrumRecorder.stop(elapsedMs).catch(() => null),
      ]);
      const memo = { path, spectrum, peaks: memoPeaks(samples, startedAt, elapsedMs), duration: elapsedMs / 1000 };
      memo.duration = await phone.recorder.lengthOf(path).catch((error: Error) => {
        console.log('Failed to load the audio', error.message);
        return memo.duration;
      });
      // Not one of the screen's own timers: if a call takes the screen away meanwhile, the memo is kept all the same.
      if (restMs > 0) await new Promise<void>((over) => void phone.timers.after(restMs, over));
      if (ending.isKept) keptMemos.keep(address, memo);
      return memo;
    } catch (error) {
      console.log('[recorder] the recording did not end well:', (error as Error).message);
      this.props.postSystemNotification(RECORDING_NOT_SAVED);
      removeMemo(path);
      return null;
    } finally {
      this.ending = null;
      void giveBackInput();
    }
  }

  /** What is recorded is the user's, not the screen's: a call or another chat takes the screen away. */
  private keepMemo(props = this.props): void {
    if (this.ending) this.ending.isKept = true;
    if (this.recording) void this.endRecording(true, 0, props);
    const { phase } = this.state;
    const { keptMemos, selectedContact } = props;
    if (phase.name === 'waiting' && selectedContact && !this.sending.has(phase.memo))
      keptMemos.keep(selectedContact.uri, phase.memo);
  }

  private watchKeptMemos(): void {
    this.watching?.remove();
    this.watching = this.props.keptMemos.watch(() => this.showKeptMemo());
  }

  private showKeptMemo(): void {
    const { keptMemos, selectedContact } = this.props;
    const memo = selectedContact && keptMemos.of(selectedContact.uri);
    // React may still have to hear that the recording is over.
    if (memo) this.setState(({ phase }) => (phase.name === 'idle' ? { phase: { name: 'waiting', memo } } : null));
  }

  private callStarts(): void {
    const { phase } = this.state;
    this.attempt = {};
    this.stopMessageAudio();
    this.keepMemo();
    this.setState({ playRecording: false });
    if (phase.name !== 'waiting') this.setState({ phase: idle });
  }

  /** Another chat is open, or none. */
  reset(): void {
    this.attempt = {};
    this.stopMessageAudio();
    this.setState({ phase: idle, playRecording: false, level: 0, elapsedMs: 0 }, () => this.showKeptMemo());
  }

  deleteAudio(): void {
    const { phase } = this.state;
    if (phase.name !== 'waiting' || this.sending.has(phase.memo)) return;
    this.player.stop();
    this.props.keptMemos.forget(phase.memo);
    this.setState({ phase: idle });
  }

  /** It waits on until the phone has it among what is to be sent. */
  async sendAudioFile(): Promise<void> {
    const { phase } = this.state;
    const { keptMemos, postSystemNotification, selectedContact } = this.props;
    if (phase.name !== 'waiting' || !selectedContact || this.sending.has(phase.memo)) return;
    const { memo } = phase;
    this.sending.add(memo);
    this.player.stop();
    const isSent = await this.transferFile(memo, selectedContact.uri).catch((error: Error) => {
      console.log('[recorder] the memo was not sent:', error.message);
      return false;
    });
    this.sending.delete(memo);
    const isShown = this.state.phase.name === 'waiting' && this.state.phase.memo === memo && this.owned.lasts;
    if (isSent) {
      keptMemos.forget(memo);
      if (isShown) this.setState({ phase: idle });
      return;
    }
    postSystemNotification('The file could not be sent');
    if (!isShown) keptMemos.keep(selectedContact.uri, memo);
  }

  private async transferFile({ duration, path, peaks: l, spectrum }: VoiceMemo, address: string): Promise<boolean> {
    const { file2ChatMessage, sendMessage, sendPeaksMessage } = this.props;
    const message = await file2ChatMessage(path, address);
    if (!message) return false;
    const peaks = { l, r: [] as number[] };
    Object.assign(message.metadata, {
      preview: false,
      ...(l.length > 0 && { peaks }),
      ...(spectrum && { spectrum }),
      ...(duration > 0 && { duration }),
    });
    if (!(await sendMessage(address, message, FILE))) return false;
    if (l.length > 0)
      void sendPeaksMessage(address, message.metadata.transfer_id!, spectrum ? { ...peaks, spectrum } : peaks);
    return true;
  }

  startAudioPlayer(): void {
    timestampedLog('[applog] [audio] [recorder.startAudioPlayer] set playRecording=true (UI gate only)');
    this.setState({ playRecording: true });
  }

  stopAudioPlayer(): void {
    timestampedLog(
      '[applog] [audio] [recorder.stopAudioPlayer] set playRecording=false (UI gate only — no native stop)',
    );
    this.setState({ playRecording: false });
  }

  playMessageAudio(message: AudioPlayback): void {
    if (!message.path) return;
    const { durationSec, position, tid } = message;
    timestampedLog(
      `[applog] [audio] [recorder.playMessageAudio] tid=${tid} durSec=${durationSec} startPct=${position}`,
    );
    this.cancelClosing();
    this.heard = 0;
    this.setState({ message, dragged: null });
    void this.player.play(message.path, position > 0 && position < 100 ? position : 0, 1000 * durationSec);
  }

  readonly stopMessageAudio = (): void => {
    if (this.state.message) timestampedLog('[applog] [audio] [recorder.stopMessageAudio] stop + reveal chat');
    this.cancelClosing();
    this.player.stop();
    this.setState({ message: null, dragged: null });
  };

  private readonly toggle = (): void => {
    const { sound } = this.state;
    const now = Date.now();
    if (now - this.toggledAt < DOUBLE_TAP_MS) return;
    this.toggledAt = now;
    this.cancelClosing();
    if (sound.isPlaying) return this.player.pause();
    if (this.player.resume()) return;
    const { path, seconds } = this.onScreen();
    const { duration, progress } = this.playing(seconds);
    if (path) void this.player.play(path, progress < 100 ? progress : 0, 1000 * duration);
  };

  /** What the controls in sight play. */
  private onScreen(): { path: string | null; seconds: number } {
    const { message, phase } = this.state;
    if (message) return { path: message.path, seconds: message.durationSec };
    return phase.name === 'waiting'
      ? { path: phase.memo.path, seconds: phase.memo.duration }
      : { path: null, seconds: 0 };
  }

  private soundChanged(sound: SoundState): void {
    if (!this.owned.lasts) return;
    this.setState({ sound });
    const { message } = this.state;
    const percent = sound.duration > 0 ? (100 * sound.position) / sound.duration : 0;
    if (!message || !sound.isPlaying || Math.floor(percent / 25) <= this.heard) return;
    this.heard = Math.floor(percent / 25);
    void this.props.sendConsumedMessage(message.transfer, percent);
  }

  private soundEnded(): void {
    this.setState({ dragged: null });
    if (this.state.message) this.cancelClosing = this.owned.after(CLOSES_AFTER_MS, this.stopMessageAudio);
  }

  readonly controls = {
    onHold: (): void => {
      this.cancelClosing();
      this.player.hold();
    },
    onDrag: (dragged: number): void => this.setState({ dragged }),
    onSeek: (percent: number): void => {
      this.player.seek(percent, 1000 * this.playing(this.onScreen().seconds).duration);
      this.setState({ dragged: null });
    },
    onToggle: this.toggle,
  };

  override render(): ReactNode {
    const { elapsedMs, level, message, phase } = this.state;
    return (
      <>
        {phase.name === 'armed' || phase.name === 'starting' ? (
          <ArmedPanel
            inputs={phase.inputs}
            input={phase.input}
            isStarting={phase.name === 'starting'}
            onChoose={this.selectRecordInput}
            onStart={() => void this.startArmedRecording()}
            onCancel={this.cancelArming}
          />
        ) : null}
        {phase.name === 'recording' ? (
          <RecordingPanel
            input={phase.input}
            level={level}
            elapsedMs={elapsedMs}
            isLow={this.props.isLandscape}
            onStop={() => void this.recordAudio()}
          />
        ) : null}
        {phase.name === 'waiting' ? (
          <WaitingPanel
            memo={phase.memo}
            isLow={this.props.isLandscape}
            {...this.controls}
            {...this.playing(phase.memo.duration)}
          />
        ) : null}
        {message ? (
          <MessagePlayer
            message={message}
            isLandscape={this.props.isLandscape}
            onClose={this.stopMessageAudio}
            {...this.controls}
            {...this.playing(message.durationSec)}
          />
        ) : null}
      </>
    );
  }

  private playing(seconds: number): { progress: number; duration: number; isPlaying: boolean } {
    const { dragged, sound } = this.state;
    const duration = sound.duration / 1000 || seconds;
    const progress = duration > 0 ? Math.min(100, Math.max(0, sound.position / duration / 10)) : 0;
    return { progress: dragged ?? progress, duration, isPlaying: sound.isPlaying };
  }
}

const reportOf = ({ message, phase, playRecording, sound }: State): RecorderState => ({
  recording: phase.name === 'recording',
  recordArmed: phase.name === 'armed' || phase.name === 'starting',
  previewRecording: phase.name === 'waiting' && !message && sound.isPlaying,
  playRecording,
  msgPlaybackActive: message !== null,
  recordingFile: phase.name === 'waiting' ? phase.memo.path : null,
});

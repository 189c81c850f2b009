import type { ReactNode } from 'react';
import type { ChatMessage } from '../../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../../foundation/fileTransferMetadata';
import { timestampedLog } from '../../../foundation/log';
import { decodeSpectrum, type SpectrumRecord } from '../../../foundation/spectrumRecord';
import { phone } from '../../../platform/phone';
import { parsePeaks } from '../../../transfer/audioPeaks';
import type { BubbleColors } from '../bubbles/bubbleColors';
import type { ChatRow } from '../bubbles/chatRow';
import { chatOperations } from '../chatOperations';

const DOUBLE_TAP_MS = 350;

/** What the player gets to know, as the event "NuvraPlayMessageAudio". */
export interface AudioPlayback {
  path: string;
  tid: string | undefined;
  title: string;
  createdAt: Date | null;
  peaks: { l: number[]; r: number[] };
  spectrum: SpectrumRecord | null;
  durationSec: number;
  /** Percent. */
  position: number;
  /** The message's own record. */
  transfer: FileTransferMetadata;
}

/** Voice messages and recordings of calls. The home screen plays them. */
export const audioMessages = chatOperations({
  renderMessageAudio(row: ChatRow, caption: string, colors: BubbleColors): ReactNode {
    const { currentMessage: message } = row;
    return this._mediaLine(row, caption, colors, [
      { icon: 'play', label: 'Play', isFilled: true, onPress: () => this.toggleAudioPlayback(message) },
    ]);
  },

  /** Once for each message in view. A length that its record has isn't asked for. */
  async getAudioDuration({ _id, audio, metadata }: ChatMessage): Promise<void> {
    if (!audio || Number(metadata.duration) > 0 || this._measuredSounds.has(_id)) return;
    this._measuredSounds.add(_id);
    let duration = 0;
    try {
      duration = await phone.recorder.lengthOf(audio);
      if (metadata.transfer_id && duration > 0)
        void this.props.updateFileTransferMetadata(metadata as FileTransferMetadata, 'duration', duration);
    } catch (error) {
      console.log('Audio duration probe failed for', _id, (error as Error).message);
    }
    if (this.owned.lasts)
      this.setState(({ audioDurations }) => ({ audioDurations: new Map(audioDurations).set(_id, duration) }));
  },

  toggleAudioPlayback(message: ChatMessage): void {
    const now = Date.now();
    const isFirst = now - this._audioToggleAt >= DOUBLE_TAP_MS;
    timestampedLog('[applog] [audio] [toggle] tap', message._id, `action=${isFirst ? 'start' : 'none(debounced)'}`);
    if (!isFirst) return;
    this._audioToggleAt = now;
    this.startAudioPlayer(message);
  },

  /** Who plays a voice message has seen it. */
  startAudioPlayer(message: ChatMessage): void {
    const { _id, audio, createdAt, direction } = message;
    const transfer = message.metadata as FileTransferMetadata;
    const { call_recording, duration, position = 0, spectrum, transfer_id: tid } = transfer;
    const peaks = parsePeaks(transfer.peaks) ?? { l: [], r: [] }; // as its sender says
    if (!audio) return;
    timestampedLog('[applog] [audio] [start] enter', call_recording ? 'call_recording' : 'voice_msg', _id, direction);
    if (direction === 'incoming') this.props.markAudioMessageDisplayedFunc(message);
    phone.events.emit('NuvraPlayMessageAudio', {
      path: audio,
      tid,
      title: call_recording ? 'Call recording' : 'Voice message',
      createdAt,
      peaks,
      spectrum: spectrum && decodeSpectrum(spectrum) ? spectrum : null,
      durationSec: Number(duration) > 0 ? Number(duration) : (this.state.audioDurations.get(_id) ?? 0),
      position,
      transfer,
    } satisfies AudioPlayback);
  },
});

import type { ConfirmAction } from '../../core/ui/ConfirmActionModal';
import type { RecorderState } from '../chat/audio/AudioRecorder';
import type { MessageCategory } from '../chat/ChatBoxProps';
import type { ReadyBoxProps } from './route';

export interface Confirmation {
  title: string;
  message: string;
  actions: ConfirmAction[];
}

/** What the home screen offers at this moment, so that the navigation bar doesn't offer it again. */
export interface SessionButtons {
  callButtons: boolean;
  locationShare: boolean;
}

export interface ReadyBoxState {
  chat: boolean;
  targetUri: string;
  searchString: string;
  /** A category, or a tag that the user made. */
  contactsFilter: string | null;
  historyPeriodFilter: 'recent' | null;
  messagesCategoryFilter: MessageCategory | null;
  showAbDialpad: boolean;
  /** What a link from outside has put into the field. */
  linkedUri: string | null;
  /** What the recorder of voice memos told last. */
  recorderState: RecorderState;
  confirmDialog: Confirmation | null;
  showNoPrivateKeyWarning: boolean;
  /** Null until it was read. */
  micPermissionGranted: boolean | null;
}

/** All that decides what the home screen shows. */
export type HomeView = ReadyBoxProps & ReadyBoxState;

export const firstReadyBoxState = ({ selectedContact }: Pick<ReadyBoxProps, 'selectedContact'>): ReadyBoxState => ({
  targetUri: selectedContact?.uri ?? '',
  chat: selectedContact !== null,
  searchString: '',
  contactsFilter: null,
  historyPeriodFilter: null,
  messagesCategoryFilter: null,
  showAbDialpad: false,
  linkedUri: null,
  recorderState: {
    recording: false,
    recordArmed: false,
    previewRecording: false,
    playRecording: false,
    msgPlaybackActive: false,
    recordingFile: null,
  },
  confirmDialog: null,
  showNoPrivateKeyWarning: false,
  micPermissionGranted: null,
});

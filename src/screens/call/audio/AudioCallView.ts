import type { CallState } from '../../../nuvrartc/types';
import type { CallMeasures } from '../../../quality/CallMeasures';
import type { RecordingControl } from '../recording/useCallRecording';
import type { EncryptionView } from '../encryption/useEncryption';
import type { CallScreenProps } from '../CallScreenProps';
import type { RoomInvitation } from '../conferenceRequest';

/** How the screen lies: each has a layout of its own. */
export type Form = 'folded' | 'flat' | 'tablet' | 'upright';

export function formOf({
  isFolded,
  isLandscape,
  isTablet,
}: Pick<CallScreenProps, 'isFolded' | 'isLandscape' | 'isTablet'>): Form {
  if (isTablet) return 'tablet';
  if (isLandscape) return 'flat';
  return isFolded ? 'folded' : 'upright';
}

/** What the parts of the audio call screen see. */
export interface AudioCallView extends CallScreenProps {
  form: Form;
  state: CallState | null;
  status: string;
  /** The other audio routes lie over the middle of the screen. */
  routesOpen: boolean;
  setRoutesOpen(open: boolean): void;
  invitation: RoomInvitation;
  showKeypad(): void;
  startNow(): void;
  recording: RecordingControl;
  measures: CallMeasures;
  showMediaInfo(): void;
  encryption: EncryptionView;
}

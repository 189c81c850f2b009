import type { CallState } from '../../../nuvrartc/types';
import type { CallMeasures } from '../../../quality/CallMeasures';
import type { WindowSize } from '../../../platform/app';
import type { ShownCharts } from '../measures/useShownCharts';
import type { RecordingControl } from '../recording/useCallRecording';
import type { EncryptionView } from '../encryption/useEncryption';
import type { CallScreenProps } from '../CallScreenProps';
import type { RoomInvitation } from '../conferenceRequest';

/** How the screen lies: each has a layout of its own. */
export type Form = 'folded' | 'flat' | 'tablet' | 'upright';

/** A folded phone counts as upright everywhere else: how it is held, only the window tells. */
export function formOf(
  { isFolded, isTablet }: Pick<CallScreenProps, 'isFolded' | 'isTablet'>,
  { height, width }: WindowSize,
): Form {
  if (isTablet) return 'tablet';
  if (width > height) return 'flat';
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
  charts: ShownCharts;
  showMediaInfo(): void;
  encryption: EncryptionView;
}

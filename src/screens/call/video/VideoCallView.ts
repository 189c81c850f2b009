import type { EncryptionView } from '../encryption/useEncryption';
import type { CallScreenProps } from '../CallScreenProps';

/** What the parts of the video call screen see. */
export interface VideoCallView extends CallScreenProps {
  /** The bar and the buttons; without them the picture has the whole window. */
  controlsShown: boolean;
  /** A menu lies over the lower part of the picture. */
  pickerShown: boolean;
  isPeerSharing: boolean;
  isSharing: boolean;
  /** The camera's question is open. */
  isAsking: boolean;
  encryption: EncryptionView;
  /** Opens the figures behind the call's sound and pictures. */
  showMediaInfo(): void;
}

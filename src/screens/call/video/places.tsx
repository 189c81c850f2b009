import type { ReactElement } from 'react';
import { VideoComparison, VideoLock } from '../encryption/places';
import type { VideoCallView } from './VideoCallView';

/** Parts of the screen that have their place already. An empty one takes no room. */
type Place = (view: VideoCallView) => ReactElement | null;

/** Above the buttons: whether nobody can look in, and how both make sure of it. */
export const EncryptionPlace: Place = VideoLock;
/** Over everything else: dialogs and notices that belong to the parts above. */
export const NoticesPlace: Place = VideoComparison;

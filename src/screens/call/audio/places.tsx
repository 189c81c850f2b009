import type { ReactElement } from 'react';
import { CallButton } from '../CallButton';
import { GaugeOrTraffic, GaugeSlot, LevelBlock } from '../measures/LevelBlock';
import { AudioComparison, AudioLock } from '../encryption/places';
import { RecordButton, RecordingConsent, RecordPill } from '../recording/RecordControls';
import type { AudioCallView } from './AudioCallView';

/** Parts of the screen that have their place in every layout. An empty one takes no room. */
type Place = (view: AudioCallView) => ReactElement | null;

/** How good the connection is, and what the other side talks with. */
export const GaugePlace: Place = GaugeSlot;
/** How loud the other side is. */
export const RemoteMeterPlace: Place = LevelBlock;
/** The same with a chart behind it, where the screen has room for that. */
export const StatisticsPlace: Place = GaugeOrTraffic;
/** Whether nobody can listen in, and how both make sure of it. */
export const EncryptionPlace: Place = AudioLock;
/** Starts a recording, and shows that one is made. */
export const RecordingPlace: Place = RecordPill;
/** The same among the round buttons. */
export const RecordButtonPlace: Place = RecordButton;
export const InfoButtonPlace: Place = ({ showMediaInfo }) => (
  <CallButton icon="information-outline" label="Media info" onPress={showMediaInfo} />
);
/** Over everything else: dialogs and notices that belong to the parts above. */
export const NoticesPlace: Place = (view) => (
  <>
    <RecordingConsent {...view} />
    <AudioComparison {...view} />
  </>
);

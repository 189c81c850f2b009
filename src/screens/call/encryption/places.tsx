import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { useWindowSize } from '../../../core/ui/screen';
import type { AudioCallView } from '../audio/AudioCallView';
import type { VideoCallView } from '../video/VideoCallView';
import { CallLock, StuckPill } from './CallLock';
import { EncryptionFailure } from './EncryptionFailure';
import { IdentityAlarm } from './IdentityAlarm';
import { VerificationDialog } from './VerificationDialog';

/** Makes way for the audio routes. */
export function AudioLock({
  encryption,
  isFolded,
  routesOpen,
  showMediaInfo,
  state,
}: AudioCallView): ReactElement | null {
  const { isSealed, mediaStuck } = encryption;
  if (routesOpen || state === 'terminated' || (!isSealed && !mediaStuck)) return null;
  return (
    <View style={styles.column}>
      {isSealed ? <CallLock encryption={encryption} namesAlone={['video']} isSmall={isFolded} /> : null}
      {mediaStuck ? <StuckPill showFigures={showMediaInfo} /> : null}
    </View>
  );
}

export const AudioComparison = ({ callContact, encryption, isFolded }: AudioCallView): ReactElement => (
  <>
    <VerificationDialog
      encryption={encryption}
      contact={callContact}
      peer="the other party"
      isFolded={isFolded}
      explainsChange
    />
    <IdentityAlarm encryption={encryption} />
  </>
);

const LOW = 480;

/** Above the buttons, and gone with them. */
export function VideoLock(view: VideoCallView): ReactElement | null {
  const isSmall = useWindowSize().height < LOW;
  const { controlsShown, encryption, isPeerSharing, isSharing, pickerShown } = view;
  const { isSealed, mediaStuck } = encryption;
  if (!controlsShown || isPeerSharing || isSharing || pickerShown || (!isSealed && !mediaStuck)) return null;
  return (
    <View style={styles.overPicture}>
      {isSealed ? (
        <CallLock
          encryption={encryption}
          namesAlone={['audio', 'video']}
          isOverPicture
          isSmall={isSmall}
          showFigures={view.showMediaInfo}
        />
      ) : (
        <StuckPill showFigures={view.showMediaInfo} />
      )}
    </View>
  );
}

export const VideoComparison = (view: VideoCallView): ReactElement => (
  <>
    <EncryptionFailure encryption={view.encryption} isOver />
    <VerificationDialog
      encryption={view.encryption}
      contact={view.callContact}
      peer={view.remoteDisplayName || view.remoteUri || 'the other party'}
      hasCloseButton
    />
  </>
);

const styles = StyleSheet.create({
  column: { alignItems: 'center', maxWidth: '100%', gap: 8, paddingTop: 8 },
  overPicture: { paddingHorizontal: 16, alignItems: 'center', pointerEvents: 'box-none' },
});

import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from 'react-native-paper';
import { AudioProgressSlider } from '../../../core/ui/audio/AudioProgressSlider';
import { AudioTimeScale } from '../../../core/ui/audio/AudioTimeScale';
import { SpectrumPlayback } from '../../../core/ui/audio/SpectrumPlayback';
import type { SpectrumRecord } from '../../../foundation/spectrumRecord';
import { useModalColors } from '../../../core/ui/paperTheme';

/** Of all that shows the sound. */
export const SOUND_WIDTH = 240;

interface PlayerControlsProps {
  spectrum: SpectrumRecord | null;
  spectrumHeight: number;
  /** The waveforms. */
  children: ReactNode;
  /** Percent. */
  progress: number;
  /** Seconds. */
  duration: number;
  isPlaying: boolean;
  /** On a low screen, the button stands beside the rest. */
  isLow?: boolean;
  onHold(): void;
  onDrag(percent: number): void;
  onSeek(percent: number): void;
  onToggle(): void;
}

/** How a sound looks, where it is, and the way to move in it. */
export function PlayerControls({
  isLow = false,
  children,
  duration,
  isPlaying,
  progress,
  ...props
}: PlayerControlsProps): ReactElement {
  const { isDark, textPrimary } = useModalColors();
  return (
    <View style={[styles.controls, isLow && styles.sideways]}>
      <View style={styles.sound}>
        {props.spectrum ? (
          <SpectrumPlayback
            spectrum={props.spectrum}
            progress={progress / 100}
            durationSec={duration}
            width={SOUND_WIDTH}
            height={props.spectrumHeight}
          />
        ) : null}
        {children}
        <AudioProgressSlider
          progress={progress}
          width={SOUND_WIDTH}
          height={4}
          knobWidth={6}
          knobHeight={20}
          color={textPrimary}
          unfilledColor={isDark ? 'rgba(255,255,255,0.3)' : 'rgba(0,0,0,0.2)'}
          onSeekStart={props.onHold}
          onSeekChange={props.onDrag}
          onSeek={props.onSeek}
        />
        <AudioTimeScale width={SOUND_WIDTH} durationSec={duration} />
      </View>
      <IconButton
        mode="contained"
        icon={isPlaying ? 'pause' : 'play'}
        size={30}
        containerColor="rgba(69, 114, 166, 1)"
        iconColor="white"
        accessibilityLabel={isPlaying ? 'Pause' : 'Play'}
        onPress={props.onToggle}
        style={styles.button}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  controls: { alignItems: 'center', gap: 6 },
  sideways: { flexDirection: 'row', gap: 32 },
  sound: { alignItems: 'center', gap: 6 },
  button: { marginTop: 8 },
});

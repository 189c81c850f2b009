import { type ReactElement, useContext } from 'react';
import { Modal, Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Button, Text } from 'react-native-paper';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { AudioWaveform, type Peaks } from '../../../core/ui/audio/AudioWaveform';
import { useModalColors } from '../../../core/ui/paperTheme';
import { useBackButton } from '../../../core/ui/screen';
import type { AudioPlayback } from './audioMessages';
import { PlayerControls, SOUND_WIDTH } from './PlayerControls';

export interface MessagePlayerProps {
  message: AudioPlayback;
  isLandscape: boolean;
  /** Percent. */
  progress: number;
  /** Seconds. */
  duration: number;
  isPlaying: boolean;
  onHold(): void;
  onDrag(percent: number): void;
  onSeek(percent: number): void;
  onToggle(): void;
  onClose(): void;
}

/** Over the whole screen while a voice message or a recorded call plays. */
export function MessagePlayer({ isLandscape, message, onClose, ...player }: MessagePlayerProps): ReactElement {
  const { isDark, textPrimary, textSecondary } = useModalColors();
  const insets = useContext(SafeAreaInsetsContext);
  useBackButton(true, onClose);
  const back = (
    <Button
      mode="contained"
      icon="keyboard-backspace"
      buttonColor="rgba(69, 114, 166, 1)"
      textColor="white"
      onPress={onClose}
      contentStyle={styles.back}
    >
      Back
    </Button>
  );
  const edge = isDark ? 'rgba(255,255,255,0.85)' : 'rgba(0,0,0,0.25)';
  return (
    <Modal transparent animationType="fade" onRequestClose={onClose}>
      <View
        style={[
          styles.page,
          { backgroundColor: isDark ? 'rgba(0,0,0,0.95)' : 'rgba(255,255,255,0.94)' },
          { paddingTop: insets?.top, paddingBottom: insets?.bottom },
        ]}
      >
        <Pressable
          role="button"
          aria-label="Close player"
          tabIndex={-1}
          onPress={onClose}
          style={StyleSheet.absoluteFill}
        />
        <ScrollView style={styles.scroller} contentContainerStyle={[styles.content, isLandscape && styles.sideways]}>
          <View style={styles.heading}>
            <Text role="heading" style={[styles.title, { color: textPrimary }]}>
              {message.title || 'Recording'}
            </Text>
            <Text style={[styles.date, { color: textSecondary }]}>{dateLine(message.createdAt)}</Text>
            {isLandscape ? back : null}
          </View>
          <View style={[styles.panel, { borderColor: edge }]}>
            <PlayerControls {...player} spectrum={message.spectrum} spectrumHeight={80}>
              <Waveforms peaks={message.peaks} progress={player.progress} isDark={isDark} />
            </PlayerControls>
          </View>
          {isLandscape ? null : back}
        </ScrollView>
      </View>
    </Modal>
  );
}

const sides = {
  r: { label: 'Remote', playedColor: '#3498db', unplayedColor: 'rgba(52,152,219,0.25)' },
  l: { label: 'Local', playedColor: '#2ecc71', unplayedColor: 'rgba(46,204,113,0.25)' },
} as const;

/** Of a call both sides, of a memo its only one, and a flat line of what nobody has measured. */
function Waveforms({ isDark, peaks, progress }: { peaks: Peaks; progress: number; isDark: boolean }): ReactElement {
  const { textSecondary } = useModalColors();
  const present = (['r', 'l'] as const).filter((channel) => peaks[channel].length > 0);
  const shape = { peaks, progress, width: SOUND_WIDTH, height: 28, barCount: 60 };
  if (present.length === 2)
    return (
      <>
        {present.map((channel) => (
          <AudioWaveform key={channel} {...shape} {...sides[channel]} channel={channel} labelColor={textSecondary} />
        ))}
      </>
    );
  const [only] = present;
  return (
    <>
      {only ? (
        <AudioWaveform
          {...shape}
          channel={only}
          playedColor={sides[only].playedColor}
          unplayedColor={sides[only].unplayedColor}
        />
      ) : (
        <AudioWaveform {...shape} channel="l" unplayedColor={isDark ? 'rgba(255,255,255,0.35)' : 'rgba(0,0,0,0.25)'} />
      )}
      <Levels />
    </>
  );
}

export const Levels = (): ReactElement => (
  <Text style={[styles.levels, { color: useModalColors().textSecondary }]}>Levels</Text>
);

/** "5/3/2026  09:05" */
function dateLine(date: Date | null): string {
  if (!date || Number.isNaN(date.getTime())) return '';
  return `${date.toLocaleDateString()}  ${date.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })}`;
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  scroller: { flexGrow: 0, maxHeight: '100%', marginVertical: 'auto', pointerEvents: 'box-none' },
  content: { alignItems: 'center', justifyContent: 'center', gap: 24, padding: 24, pointerEvents: 'box-none' },
  sideways: { flexDirection: 'row', gap: 48, paddingVertical: 12 },
  heading: { alignItems: 'center', gap: 6, pointerEvents: 'box-none' },
  title: { fontSize: 24, lineHeight: 32, fontWeight: '600', textAlign: 'center' },
  date: { fontSize: 14, lineHeight: 20, marginBottom: 8 },
  panel: { padding: 18, borderWidth: 1, borderRadius: 16 },
  back: { minHeight: 44, paddingHorizontal: 12 },
  levels: { fontSize: 10, lineHeight: 14 },
});

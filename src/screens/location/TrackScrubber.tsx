import type { ReactElement } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { AudioProgressSlider } from '../../core/ui/audio/AudioProgressSlider';
import { Icon } from '../../core/ui/Icon';
import { TouchMargin } from '../../core/ui/TouchMargin';
import type { TrailPoint } from './locationTrail';
import { _formatTickTime } from './mapTexts';

export interface TrackScrubberProps {
  /** Two points or more. */
  trail: readonly TrailPoint[];
  /** The point that is looked at; null for the latest. */
  scrub: number | null;
  onScrub(index: number): void;
  onShare(point: TrailPoint): void;
  width: number;
  isDark: boolean;
  textColor: string;
  fadedColor: string;
}

/** Goes along a way, from where it began to where somebody is now. */
export function TrackScrubber({ onScrub, onShare, scrub, trail, width, ...look }: TrackScrubberProps): ReactElement {
  const last = trail.length - 1;
  const index = Math.min(scrub ?? last, last);
  const time = _formatTickTime(trail[index]!.timestamp);
  const label =
    scrub === null ? `Latest: ${time}  •  ${trail.length} points` : `${time}  •  point ${index + 1}/${trail.length}`;
  const goTo = (percent: number): void => onScrub(Math.min(last, Math.max(0, Math.round((percent / 100) * last))));
  const colors = look.isDark
    ? { color: 'rgba(255,255,255,0.9)', unfilledColor: 'rgba(255,255,255,0.35)' }
    : { color: '#2E86DE', unfilledColor: 'rgba(46,134,222,0.25)' };
  return (
    <View style={{ width }}>
      <View style={styles.row}>
        <Text numberOfLines={1} style={[styles.label, { color: scrub === null ? look.fadedColor : look.textColor }]}>
          {label}
        </Text>
        <Pressable
          role="button"
          aria-label="Share this point"
          onPress={() => onShare(trail[index]!)}
          style={styles.share}
        >
          <TouchMargin by={8} />
          <Icon name="share-variant" size={18} color={look.textColor} />
        </Pressable>
      </View>
      <AudioProgressSlider
        {...colors}
        label="Point of the track"
        width={width}
        height={4}
        knobWidth={4}
        knobHeight={16}
        progress={(index / last) * 100}
        keyStep={100 / last}
        followsAtOnce
        onSeekStart={() => onScrub(index)}
        onSeekChange={goTo}
        onSeek={goTo}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', minHeight: 28, marginBottom: 6 },
  label: { flex: 1, fontSize: 12, lineHeight: 16 },
  share: { width: 32, height: 28, alignItems: 'center', justifyContent: 'center' },
});

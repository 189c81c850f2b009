import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';

export interface Stop<Value extends number | string> {
  value: Value;
  label: string;
}

export interface ThreeStopSliderProps<Value extends number | string> {
  /** From left to right. */
  stops: readonly Stop<Value>[];
  /** May be none of them. */
  value: Value;
  onChange?: ((value: Value) => void) | undefined;
  title?: string;
  isTitleCentred?: boolean;
  textColor: string;
  markerFillColor?: string;
  /** Before each label, for a screen reader. */
  spokenPrefix?: string;
}

/** A few fixed values on a track, of which the user taps one. */
export function ThreeStopSlider<Value extends number | string>({
  isTitleCentred = false,
  markerFillColor = '#fff',
  onChange,
  spokenPrefix = '',
  stops,
  textColor,
  title,
  value,
}: ThreeStopSliderProps<Value>): ReactElement {
  return (
    <View role="radiogroup" aria-label={title}>
      {title ? (
        <Text style={[styles.title, { color: textColor }, isTitleCentred && styles.centred]}>{title}</Text>
      ) : null}
      <View style={styles.row}>
        <View style={styles.track} />
        {stops.map((stop) => (
          <Pressable
            key={stop.value}
            role="radio"
            aria-label={spokenPrefix + stop.label}
            aria-checked={stop.value === value}
            onPress={() => onChange?.(stop.value)}
            style={styles.target}
          >
            <View style={styles.dot}>
              <View
                style={stop.value === value ? styles.chosen : [styles.marker, { backgroundColor: markerFillColor }]}
              />
            </View>
            <Text
              aria-hidden
              numberOfLines={1}
              style={[styles.label, { color: textColor }, stop.value === value && styles.chosenLabel]}
            >
              {stop.label}
            </Text>
          </Pressable>
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  title: { marginBottom: 4, fontSize: 12, lineHeight: 16, opacity: 0.75 },
  centred: { textAlign: 'center' },
  row: { flexDirection: 'row', justifyContent: 'space-between', paddingHorizontal: 8 },
  track: { position: 'absolute', left: 24, right: 24, top: 15, height: 2, backgroundColor: '#bbb' },
  target: { width: 60, marginHorizontal: -14, alignItems: 'center' },
  dot: { height: 32, justifyContent: 'center' },
  marker: { width: 14, height: 14, borderWidth: 2, borderRadius: 7, borderColor: '#888' },
  chosen: { width: 18, height: 18, borderRadius: 9, backgroundColor: '#1976D2' },
  label: { fontSize: 11, lineHeight: 15, textAlign: 'center', opacity: 0.65 },
  chosenLabel: { fontWeight: '600', opacity: 1 },
});

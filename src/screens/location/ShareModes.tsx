import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';
import { useModalColors } from '../../core/ui/paperTheme';
import { RadioRow } from './RadioRow';
import {
  areIntervalsBlocked,
  canMeet,
  isModeBlocked,
  SHARE_INTERVALS,
  type ShareMode,
  type ShareOccasion,
  type ShareSelection,
  withMode,
} from './shareChoice';

interface ModeStyle {
  mode: ShareMode;
  label: string;
  icon: IconName;
  color: string;
  /** By night. */
  light: string;
}

const SHARE_MODE_STYLES: readonly ModeStyle[] = [
  { mode: 'once', label: 'Once', icon: 'map-marker', color: '#1565C0', light: '#7FB2F0' },
  { mode: 'untilStopped', label: 'Until stopped', icon: 'clock-outline', color: '#EF6C00', light: '#FFB74D' },
  { mode: 'untilReturn', label: 'Until I return', icon: 'restore', color: '#2E7D32', light: '#81C784' },
  { mode: 'meet', label: 'Until we meet', icon: 'account-multiple', color: '#6A1B9A', light: '#CE93D8' },
];

export interface ShareModesProps {
  occasion: ShareOccasion;
  selection: ShareSelection;
  select(selection: ShareSelection): void;
}

/** For how long: at the left what ends a share, at the right after which time at the latest. */
export function ShareModes({ occasion, select, selection }: ShareModesProps): ReactElement {
  const { mode, selectedInterval } = selection;
  const modes = SHARE_MODE_STYLES.filter((style) => style.mode !== 'meet' || canMeet(occasion));
  return (
    <View style={styles.columns}>
      <View role="radiogroup" aria-label="How long" style={styles.modes}>
        {modes.map((style) => (
          <ModeRow
            key={style.mode}
            {...style}
            isOn={style.mode === mode}
            disabled={isModeBlocked(style.mode, occasion)}
            onPress={() => select(withMode(selection, style.mode))}
          />
        ))}
      </View>
      <View role="radiogroup" aria-label="At most" style={styles.hours}>
        {mode === 'untilStopped' || mode === 'meet'
          ? SHARE_INTERVALS.map(({ kind, label }, index) =>
              kind === 'fixed' ? (
                <RadioRow
                  key={label}
                  label={label}
                  isOn={index === selectedInterval}
                  disabled={areIntervalsBlocked(mode, occasion)}
                  onPress={() => select({ mode, selectedInterval: index })}
                />
              ) : null,
            )
          : null}
      </View>
    </View>
  );
}

interface ModeRowProps extends ModeStyle {
  isOn: boolean;
  disabled: boolean;
  onPress(): void;
}

function ModeRow({ disabled, icon, isOn, label, onPress, ...colors }: ModeRowProps): ReactElement {
  const color = useModalColors().isDark ? colors.light : colors.color;
  return (
    <Pressable
      role="radio"
      aria-label={label}
      aria-checked={isOn}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed, disabled && styles.disabled]}
    >
      <Icon name={icon} size={20} color={color} />
      <Text numberOfLines={1} style={[styles.label, { color }]}>
        {label}
      </Text>
      {isOn ? <Icon name="check-circle" size={18} color={color} /> : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  columns: { flexDirection: 'row', gap: 6 },
  modes: { flex: 5 },
  hours: { flex: 4 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 3, minHeight: 44 },
  pressed: { opacity: 0.6 },
  disabled: { opacity: 0.35 },
  label: { flex: 1, fontSize: 14, lineHeight: 20, fontWeight: '600', letterSpacing: 0 },
});

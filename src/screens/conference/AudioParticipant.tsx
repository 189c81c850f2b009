import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import { useModalColors } from '../../core/ui/paperTheme';
import { UserIcon } from '../contacts/UserIcon';

export interface AudioParticipantProps {
  name: string;
  /** As it is shown: guests have none. */
  address: string;
  /** Whose picture or initials show; a bridge has its sign. */
  identity: { uri: string; name?: string; photo?: string | null } | 'bridge';
  /** How long they have been there, or why they don't come: "486 Busy". */
  status?: string;
  /** In the place of the meter. */
  note?: string;
  /** How loud they are. */
  meter?: ReactNode;
  hasHandUp?: boolean;
  /** By which road they came. */
  label?: string;
  /** "↓ 64 kbps" */
  rate?: string;
  /** On the avatar. */
  badge?: ReactNode;
  buttons?: ReactNode;
  /** Over the upper right corner. */
  corner?: ReactNode;
}

const isFailure = (status: string): boolean => /^[3-6]\d\d\b/.test(status.trim());

/** Somebody in the room, or on their way, as a row. */
export function AudioParticipant(props: AudioParticipantProps): ReactElement {
  const { address, badge, buttons, corner, hasHandUp, identity, label, name, rate, status = '' } = props;
  const { isDark, surface, textPrimary, textSecondary } = useModalColors();
  return (
    <View role="listitem" aria-label={name} style={[styles.row, { backgroundColor: isDark ? '#1F1F1F' : surface }]}>
      <View style={styles.avatar}>
        {identity === 'bridge' ? (
          <View style={styles.bridge}>
            <Icon name="bridge" size={24} color="white" />
          </View>
        ) : (
          <UserIcon size={44} identity={{ photo: null, ...identity }} />
        )}
        {hasHandUp ? (
          <View aria-label="Hand raised" style={styles.hand}>
            <Icon name="hand-back-right" size={14} color="#FFEB3B" />
          </View>
        ) : null}
        {badge ? <View style={styles.badge}>{badge}</View> : null}
        {label ? (
          <View style={styles.label}>
            <Text style={styles.labelText}>{label}</Text>
          </View>
        ) : null}
      </View>
      <View style={styles.middle}>
        <Text numberOfLines={1} style={[styles.name, { color: textPrimary }]}>
          {name}
        </Text>
        <Text numberOfLines={1} style={[styles.small, { color: textSecondary }]}>
          {address}
        </Text>
        <View style={styles.third}>
          <Third {...props} />
        </View>
      </View>
      {buttons}
      <View style={isFailure(status) ? styles.besideCorner : styles.right}>
        {isFailure(status) ? null : <Text style={[styles.time, { color: textPrimary }]}>{status}</Text>}
        {rate ? <Text style={[styles.small, styles.rate, { color: textSecondary }]}>{rate}</Text> : null}
      </View>
      {corner ? <View style={styles.corner}>{corner}</View> : null}
    </View>
  );
}

function Third({ meter, note, status = '' }: AudioParticipantProps): ReactNode {
  const { danger, textSecondary } = useModalColors();
  if (isFailure(status))
    return (
      <Text numberOfLines={1} style={[styles.small, { color: danger }]}>
        {status.trim()}
      </Text>
    );
  if (note)
    return (
      <Text numberOfLines={1} style={[styles.small, { color: textSecondary }]}>
        {note}
      </Text>
    );
  return meter ?? <Text style={[styles.small, styles.waiting, { color: textSecondary }]}>Waiting for audio…</Text>;
}

/** "↓ 1.5 Mbps", or nothing. */
export function rateText(kilobits: number, isOwn: boolean): string {
  if (!(kilobits > 0)) return '';
  const amount = kilobits >= 1000 ? `${(kilobits / 1000).toFixed(1)} Mbps` : `${Math.round(kilobits)} kbps`;
  return `${isOwn ? '↑' : '↓'} ${amount}`;
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 78,
    marginHorizontal: 8,
    marginVertical: 4,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 10,
  },
  avatar: { width: 44, height: 44 },
  bridge: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 22,
    backgroundColor: '#546E7A',
  },
  hand: {
    position: 'absolute',
    top: -5,
    right: -7,
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: '#FFEB3B',
    borderRadius: 11,
    backgroundColor: '#333333',
  },
  badge: { position: 'absolute', right: -8, bottom: -6 },
  label: {
    position: 'absolute',
    left: -4,
    bottom: -6,
    paddingHorizontal: 5,
    borderRadius: 6,
    backgroundColor: 'rgba(0, 0, 0, 0.7)',
  },
  labelText: { color: 'white', fontSize: 9, lineHeight: 13, fontWeight: 'bold', letterSpacing: 0 },
  middle: { flex: 1, minWidth: 0 },
  name: { fontSize: 16, lineHeight: 21, letterSpacing: 0, writingDirection: 'auto' },
  small: { fontSize: 12, lineHeight: 17, letterSpacing: 0 },
  third: { minHeight: 17, justifyContent: 'center' },
  waiting: { fontStyle: 'italic' },
  right: { alignItems: 'flex-end', minWidth: 56 },
  /** So that nobody who wants to call again presses the cross. */
  besideCorner: { minWidth: 8 },
  time: { fontSize: 14, lineHeight: 20, letterSpacing: 0, fontVariant: ['tabular-nums'] },
  rate: { fontSize: 11, fontVariant: ['tabular-nums'] },
  corner: { position: 'absolute', top: 5, right: 5 },
});

import type { ReactElement } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { darkMode } from '../../../core/ui/darkMode';
import { Icon } from '../../../core/ui/Icon';
import type { IconName } from '../../../core/ui/icons';
import { phone } from '../../../platform/phone';

/** Ground, edge and text. */
type Tones = readonly [ground: string, edge: string, text: string];

const tones = {
  red: { day: ['#FDECEA', '#F5C6C2', '#8E1B16'], night: ['#3B1F1E', '#6B2F2C', '#FFB4AC'] },
  amber: { day: ['#FFF6E0', '#F3DFA8', '#6B4A00'], night: ['#36301C', '#5F532C', '#FFD98A'] },
  green: { day: ['#E8F5EA', '#BFE3C4', '#1B5E20'], night: ['#1D3321', '#2F5B36', '#A5E0AC'] },
} as const satisfies Record<string, Record<'day' | 'night', Tones>>;

const tonesOf = (color: keyof typeof tones): Tones => tones[color][darkMode.getTheme().name];

/** The switch is easily forgotten, so the reminder turns it off. */
export function DndBanner({ onToggleDnd }: { onToggleDnd(): void }): ReactElement {
  const [ground, edge, color] = tonesOf('red');
  return (
    <Pressable
      role="button"
      aria-label="Do Not Disturb is on. Turn off"
      onPress={onToggleDnd}
      style={({ pressed }) => [styles.pill, { backgroundColor: ground, borderColor: edge }, pressed && styles.pressed]}
    >
      <Icon name="bell-off-outline" size={20} color={color} />
      <View style={styles.texts}>
        <Text style={[styles.title, { color }]}>Do Not Disturb is on</Text>
        <Text style={[styles.line, { color }]}>Incoming calls arrive silently. Tap to turn off.</Text>
      </View>
    </Pressable>
  );
}

/** What was refused once can only be allowed in the phone's settings. */
export function PhoneBookBanner(): ReactElement {
  const [ground, edge, color] = tonesOf('amber');
  return (
    <Pressable
      role="button"
      aria-label="Phone contacts are not allowed. Open settings"
      onPress={() => void phone.permissions.openSettings()}
      style={({ pressed }) => [styles.pill, { backgroundColor: ground, borderColor: edge }, pressed && styles.pressed]}
    >
      <Icon name="contacts-outline" size={20} color={color} />
      <View style={styles.texts}>
        <Text style={[styles.title, { color }]}>Phone contacts are not allowed</Text>
        <Text style={[styles.line, { color }]}>Tap to allow them in the settings.</Text>
      </View>
    </Pressable>
  );
}

export interface ContactsListBannersProps {
  contactsSyncing: boolean;
  storageUpToDate: boolean;
}

/** They come and go by themselves: so they lie over the list, and nothing moves under the finger. */
export const ContactsListBanners = ({ contactsSyncing, storageUpToDate }: ContactsListBannersProps): ReactElement => (
  <View pointerEvents="none" style={styles.over}>
    {contactsSyncing ? <Notice tone="amber" text="Syncing contacts…" /> : null}
    {storageUpToDate ? (
      <Notice tone="green" icon="check-circle-outline" text="Tesmo storage is now up to date!" />
    ) : null}
  </View>
);

/** Without an icon, something is still going on. */
function Notice({ icon, text, tone }: { icon?: IconName; text: string; tone: keyof typeof tones }): ReactElement {
  const [ground, edge, color] = tonesOf(tone);
  return (
    <View role="status" style={[styles.pill, { backgroundColor: ground, borderColor: edge }]}>
      {icon ? <Icon name={icon} size={20} color={color} /> : <ActivityIndicator size={20} color={color} />}
      <Text style={[styles.line, styles.texts, { color }]}>{text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  over: { position: 'absolute', right: 0, bottom: 0, left: 0 },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    marginVertical: 4,
    marginHorizontal: 12,
    paddingVertical: 8,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderRadius: 14,
  },
  pressed: { opacity: 0.8 },
  texts: { flexShrink: 1 },
  title: { fontSize: 14, lineHeight: 20, fontWeight: '600' },
  line: { fontSize: 13, lineHeight: 18 },
});

import { type ReactElement, useState } from 'react';
import { Modal, Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import { MenuCloser } from '../../../core/ui/MenuCloser';
import type { IconName } from '../../../core/ui/icons';
import { useBackButton, useWindowSize } from '../../../core/ui/screen';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { phone } from '../../../platform/phone';
import { type MenuColors, menuColors } from './menuColors';
import { isDestructiveLabel, isPrimaryLabel, primaryIconFor, secondaryIconFor, shortLabel } from './menuLabels';
import { MessageEcho } from './MessageEcho';
import { ReactionStrip } from './ReactionStrip';

export interface MessageContextMenuProps {
  visible: boolean;
  message: ChatMessage | null;
  /** In the order shown. */
  options: readonly string[];
  onSelect(index: number): void;
  onDismiss(): void;
  reactable: boolean;
  reactions: readonly string[];
  onReact(emoji: string): void;
  /** None of the offered reactions will do. */
  onPickerOpen(): void;
  /** The still picture of a video. */
  previewImage: string | null;
  failed?: boolean;
  isDark?: boolean;
}

/**
 * What can be done with a message, around the message itself. It fades in, but goes at once: what was chosen begins, and
 * may want the keyboard.
 */
export const MessageContextMenu = ({ message, visible, ...menu }: MessageContextMenuProps): ReactElement | null =>
  visible && message ? (
    <Modal transparent animationType="fade" onRequestClose={menu.onDismiss}>
      <Menu key={message._id} message={message} {...menu} />
    </Modal>
  ) : null;

const GAP = 10;
const ENTRY = 46;
const GRABBER = 18;
/** For the message with its reactions and what is at hand; on less, the sheet stands alone. */
const LEAST_ROOM = 160;
const bottomInset = (): number => Math.max(phone.window.insets().bottom, 24) + 12;

/** With the way back below its entries. */
const sheetHeight = (entries: number): number => GRABBER + (entries + 1) * ENTRY + bottomInset();

interface Entry {
  label: string;
  index: number;
}

type MenuProps = Omit<MessageContextMenuProps, 'visible' | 'message'> & { message: ChatMessage };

/** What is wanted most is at hand; the rest comes up from below. */
function Menu({
  failed = false,
  isDark = false,
  message,
  onDismiss,
  onSelect,
  options,
  ...strip
}: MenuProps): ReactElement {
  const [isExpanded, setExpanded] = useState(false);
  useBackButton(true, onDismiss);
  const { height } = useWindowSize();
  const colors = menuColors(isDark);
  const entries = options.map((label, index) => ({ label, index })).filter(({ label }) => label !== 'Cancel');
  const primary = entries.filter(({ label }) => isPrimaryLabel(label, failed));
  const secondary = entries.filter((entry) => !primary.includes(entry));
  const hasSheet = secondary.length > 0 && (isExpanded || primary.length === 0);
  const covered = hasSheet ? sheetHeight(secondary.length) + GAP : 0;
  const hasRoom = !hasSheet || height - covered >= LEAST_ROOM;
  return (
    <View tabIndex={0} style={[styles.layer, { backgroundColor: colors.scrim }]}>
      <MenuCloser close={onDismiss} />
      <View style={styles.above} />
      <View style={[styles.cluster, !hasRoom && styles.hidden]}>
        {strip.reactable && strip.reactions.length > 0 ? <ReactionStrip colors={colors} {...strip} /> : null}
        <MessageEcho message={message} previewImage={strip.previewImage} isDark={isDark} />
        {primary.length > 0 ? (
          <View style={[styles.row, { backgroundColor: colors.surface }]}>
            {primary.map(({ label, index }) => (
              <PrimaryButton
                key={label}
                label={label}
                name={shortLabel(label)}
                icon={primaryIconFor(label)}
                color={isDestructiveLabel(label) ? colors.danger : colors.text}
                onPress={() => onSelect(index)}
              />
            ))}
            {secondary.length > 0 ? (
              <PrimaryButton
                label="More actions"
                name="More"
                icon={isExpanded ? 'chevron-down' : 'dots-horizontal'}
                color={colors.text}
                onPress={() => setExpanded(!isExpanded)}
              />
            ) : null}
          </View>
        ) : null}
      </View>
      <View style={[styles.below, { minHeight: covered }]} />
      {hasSheet ? <Sheet entries={secondary} colors={colors} onSelect={onSelect} onDismiss={onDismiss} /> : null}
    </View>
  );
}

interface PrimaryButtonProps {
  label: string;
  /** What is written below the icon. */
  name: string;
  icon: IconName;
  color: string;
  onPress(): void;
}

const PrimaryButton = ({ color, icon, label, name, onPress }: PrimaryButtonProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.primary, pressed && styles.pressed]}
  >
    <Icon name={icon} size={24} color={color} />
    <Text numberOfLines={1} style={[styles.name, { color }]}>
      {name}
    </Text>
  </Pressable>
);

interface SheetProps {
  entries: readonly Entry[];
  colors: MenuColors;
  onSelect(index: number): void;
  onDismiss(): void;
}

function Sheet({ colors, entries, onDismiss, onSelect }: SheetProps): ReactElement {
  const { height } = useWindowSize();
  const room = { height: sheetHeight(entries.length), maxHeight: 0.92 * height, paddingBottom: bottomInset() };
  return (
    <View style={[styles.sheet, room, { backgroundColor: colors.surface }]}>
      <View style={[styles.grabber, { backgroundColor: colors.divider }]} />
      <ScrollView>
        {entries.map(({ index, label }) => (
          <SheetRow
            key={label}
            label={label}
            icon={secondaryIconFor(label)}
            color={isDestructiveLabel(label) ? colors.danger : colors.text}
            onPress={() => onSelect(index)}
          />
        ))}
        <SheetRow label="Cancel" icon="close" color={colors.subtle} onPress={onDismiss} />
      </ScrollView>
    </View>
  );
}

const SheetRow = ({ color, icon, label, onPress }: Omit<PrimaryButtonProps, 'name'>): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.entry, pressed && styles.pressed]}
  >
    <View style={styles.icon}>
      <Icon name={icon} size={22} color={color} />
    </View>
    <Text style={[styles.label, { color }]}>{label}</Text>
  </Pressable>
);

const styles = StyleSheet.create({
  layer: { flex: 1, outlineWidth: 0, outlineStyle: 'solid' },
  /** The cluster stands in the middle, a little higher, and makes room for the sheet only where it must. */
  above: { flexGrow: 1, minHeight: GAP, pointerEvents: 'none' },
  below: { flexGrow: 1, flexBasis: 120, flexShrink: 0, pointerEvents: 'none' },
  cluster: {
    flexShrink: 1,
    minHeight: 0,
    alignItems: 'center',
    gap: GAP,
    paddingHorizontal: 12,
    overflow: 'hidden',
    pointerEvents: 'box-none',
  },
  hidden: { display: 'none' },
  row: { flexDirection: 'row', flexShrink: 0, maxWidth: '100%', paddingHorizontal: 4, borderRadius: 16 },
  primary: { minWidth: 62, flexShrink: 1, alignItems: 'center', gap: 5, paddingHorizontal: 4, paddingVertical: 10 },
  name: { fontSize: 12, lineHeight: 16, letterSpacing: 0 },
  pressed: { opacity: 0.5 },
  sheet: {
    position: 'absolute',
    bottom: 0,
    alignSelf: 'center',
    width: '100%',
    maxWidth: 480,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
  },
  grabber: { alignSelf: 'center', width: 40, height: 4, marginVertical: (GRABBER - 4) / 2, borderRadius: 2 },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 14, height: ENTRY, paddingHorizontal: 20 },
  icon: { width: 28, alignItems: 'center' },
  label: { flex: 1, fontSize: 16, lineHeight: 22, letterSpacing: 0 },
});

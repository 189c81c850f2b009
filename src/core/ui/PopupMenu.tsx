import { type ReactElement, type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Modal, Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from './Icon';
import { MenuCloser } from './MenuCloser';
import { modalStyles } from './modalStyles';
import { useOpenDialog } from './openDialogs';
import { useModalColors } from './paperTheme';
import { useBackButton, useWindowSize } from './screen';
import { Separator } from './Separator';
import type { IconName } from './icons';
import { useLowerEdge } from './useLowerEdge';

const GAP = 4;
const EDGE = 8;

export interface PopupMenuProps {
  visible: boolean;
  /** The button that opens it: the menu hangs from its right end. */
  anchor: RefObject<View | null>;
  /** For a screen reader. */
  label: string;
  /** A tap beside the menu, the phone's back button, Escape. */
  onDismiss(): void;
  children: ReactNode;
}

/** A menu over the app, as high as its items need and the window allows. */
export function PopupMenu({ visible, anchor, label, onDismiss, children }: PopupMenuProps): ReactElement {
  const { isDark, surface } = useModalColors();
  const { height, width } = useWindowSize();
  const [corner, setCorner] = useState({ top: 0, right: 0 });
  const edge = useLowerEdge();
  useBackButton(visible, onDismiss);
  useOpenDialog(visible);
  useLayoutEffect(() => {
    if (visible)
      anchor.current?.measureInWindow((x, y, wide, high) =>
        setCorner({ top: y + high + GAP, right: Math.max(EDGE, width - x - wide) }),
      );
  }, [anchor, visible, width]);
  return (
    <Modal transparent animationType="fade" visible={visible} onRequestClose={onDismiss}>
      <View
        role="menu"
        aria-label={label}
        style={[
          styles.menu,
          { ...corner, maxHeight: height - corner.top - EDGE, backgroundColor: surface },
          isDark && modalStyles.nightSurface,
        ]}
      >
        <ScrollView {...edge.follow} contentContainerStyle={styles.items}>
          {children}
        </ScrollView>
        {edge.shadow}
      </View>
      <MenuCloser close={onDismiss} />
    </Modal>
  );
}

export interface PopupMenuItemProps {
  label: string;
  icon: IconName;
  /** It opens further items. */
  opens?: boolean;
  /** Where a keyboard begins when other items take the place of those that were there. */
  isFirst?: boolean;
  disabled?: boolean;
  /** In red: what it does can't be taken back. */
  destructive?: boolean;
  onPress(): void;
}

export function PopupMenuItem({
  label,
  icon,
  opens = false,
  isFirst = false,
  disabled = false,
  destructive = false,
  onPress,
}: PopupMenuItemProps): ReactElement {
  const item = useRef<View>(null);
  useEffect(() => {
    if (isFirst) item.current?.focus();
  }, [isFirst]);
  const { danger, isDark, textPrimary, textSecondary } = useModalColors();
  const touched = isDark ? 'rgba(255,255,255,0.10)' : 'rgba(0,0,0,0.06)';
  return (
    <Pressable
      ref={item}
      role="menuitem"
      aria-label={label}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.item, pressed && { backgroundColor: touched }, disabled && styles.disabled]}
    >
      <Icon name={icon} size={22} color={destructive ? danger : textSecondary} />
      <Text numberOfLines={1} style={[styles.label, { color: destructive ? danger : textPrimary }]}>
        {label}
      </Text>
      {opens ? <Icon name="chevron-right" size={22} color={textSecondary} /> : null}
    </Pressable>
  );
}

/** Between two groups of items. */
export const PopupMenuDivider = (): ReactElement => (
  <View style={styles.divider}>
    <Separator />
  </View>
);

const styles = StyleSheet.create({
  menu: {
    position: 'absolute',
    zIndex: 1,
    minWidth: 232,
    maxWidth: 320,
    borderRadius: 12,
    boxShadow: '0 6px 24px rgba(0,0,0,0.28)',
    overflow: 'hidden',
  },
  items: { paddingVertical: 8 },
  item: { flexDirection: 'row', alignItems: 'center', gap: 16, minHeight: 46, paddingHorizontal: 16 },
  disabled: { opacity: 0.4 },
  label: { flex: 1, fontSize: 16, lineHeight: 22 },
  divider: { paddingVertical: 6 },
});

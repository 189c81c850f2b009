import { type ReactElement, useLayoutEffect, useRef, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';
import { useOpenDialog } from '../../core/ui/openDialogs';
import { useBackButton, useWindowSize } from '../../core/ui/screen';
import { CallButton } from './CallButton';

export interface PickerEntry {
  key: string;
  icon: IconName;
  label: string;
  isDisabled?: boolean;
  action(): void;
}

export interface PickerMenuProps {
  icon: IconName;
  label: string;
  size: number;
  /** What the button stands for is off. */
  isCrossed?: boolean;
  entries: readonly PickerEntry[];
  /** Its owner keeps it, since other things make room or stop meanwhile. */
  isOpen: boolean;
  setOpen(open: boolean): void;
  /** Where there is more room for the menu. */
  opens?: 'above' | 'below';
}

const WIDTH = 212;
const GAP = 8;

/** A round button of a call with a menu of what can be done about it. */
export function PickerMenu(props: PickerMenuProps): ReactElement {
  const { entries, icon, isCrossed = false, isOpen, label, opens = 'above', setOpen, size } = props;
  const place = useRef<View>(null);
  const room = useRoom(place, isOpen, opens);
  useBackButton(isOpen, () => setOpen(false));
  useOpenDialog(isOpen);
  const pressed = ({ key }: { key: string }): void => {
    if (isOpen && key === 'Escape') setOpen(false);
  };
  return (
    <View ref={place} {...{ onKeyDown: pressed }}>
      <CallButton icon={icon} label={label} size={size} onPress={() => setOpen(!isOpen)} />
      {isCrossed ? (
        <View style={styles.cross}>
          <Icon name="close" size={size} color="#D32F2F" />
        </View>
      ) : null}
      {isOpen ? (
        <View role="menu" aria-label={label} style={[styles.menu, styles[opens], { left: room.shift }]}>
          <ScrollView style={{ maxHeight: room.height }} contentContainerStyle={styles.entries}>
            {entries.map((entry) => (
              <Pressable
                key={entry.key}
                role="menuitem"
                aria-label={entry.label}
                disabled={entry.isDisabled ?? false}
                style={({ pressed }) => [
                  styles.entry,
                  pressed && styles.pressed,
                  entry.isDisabled === true && styles.disabled,
                ]}
                onPress={() => {
                  setOpen(false);
                  entry.action();
                }}
              >
                <Icon name={entry.icon} size={28} color="white" />
                <Text numberOfLines={1} style={styles.label}>
                  {entry.label}
                </Text>
              </Pressable>
            ))}
          </ScrollView>
        </View>
      ) : null}
    </View>
  );
}

/** Keeps the menu within the window: on a phone on its side it scrolls. */
function useRoom(
  place: React.RefObject<View | null>,
  isOpen: boolean,
  opens: 'above' | 'below',
): { shift: number; height: number } {
  const window = useWindowSize();
  const [room, setRoom] = useState({ shift: 0, height: window.height });
  useLayoutEffect(() => {
    if (!isOpen) return;
    place.current?.measureInWindow((x, y, _width, height) =>
      setRoom({
        shift: Math.min(0, window.width - GAP - WIDTH - x),
        height: (opens === 'above' ? y : window.height - y - height) - 2 * GAP,
      }),
    );
  }, [place, isOpen, opens, window]);
  return room;
}

const styles = StyleSheet.create({
  cross: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center', pointerEvents: 'none' },
  menu: {
    position: 'absolute',
    zIndex: 20,
    width: WIDTH,
    borderRadius: 14,
    overflow: 'hidden',
    backgroundColor: 'rgba(20, 20, 20, 0.94)',
  },
  above: { bottom: '100%', marginBottom: GAP },
  below: { top: '100%', marginTop: GAP },
  entries: { paddingVertical: 6 },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 14, minHeight: 48, paddingHorizontal: 16 },
  pressed: { backgroundColor: 'rgba(255, 255, 255, 0.12)' },
  disabled: { opacity: 0.4 },
  label: { flex: 1, color: 'white', fontSize: 16, lineHeight: 22 },
});

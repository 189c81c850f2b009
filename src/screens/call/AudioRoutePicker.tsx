import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import type { IconName } from '../../core/ui/icons';
import { useOpenDialog } from '../../core/ui/openDialogs';
import { useBackButton } from '../../core/ui/screen';
import { availableAudioDeviceNames, availableAudioDevicesIconsMap } from '../../foundation/audioDeviceNames';
import { CallButton } from './CallButton';

export interface AudioRoutePickerProps {
  /** Types of devices, in the order in which they are offered. */
  routes: readonly string[];
  selected: string | null;
  size?: number;
  /** Shows the other routes. Its owner keeps it, since other things make room or stop meanwhile. */
  isOpen: boolean;
  setOpen(open: boolean): void;
  /** With two routes, one press changes to the other. */
  switchesAtOnce: boolean;
  /** Where there is more room for the other routes. */
  opens?: 'above' | 'below';
  select(type: string): void;
}

const iconOf = (type: string | null): IconName => availableAudioDevicesIconsMap[type ?? ''] ?? 'phone-in-talk';
const nameOf = (type: string | null): string => availableAudioDeviceNames[type ?? ''] ?? 'Audio device';

/** Where the sound of a call goes: a button with the present route, and a column of the others. */
export function AudioRoutePicker({
  routes,
  selected,
  size = 48,
  isOpen,
  setOpen,
  switchesAtOnce,
  opens = 'above',
  select,
}: AudioRoutePickerProps): ReactElement | null {
  const others = routes.filter((type) => type !== selected);
  const [only] = routes.length === 2 && others.length === 1 ? others : [];
  const direct = switchesAtOnce ? only : undefined;
  const showsOthers = isOpen && !direct && routes.length > 1;
  useBackButton(showsOthers, () => setOpen(false));
  useOpenDialog(showsOthers);
  if (routes.length < 2) return null;
  return (
    <View>
      <CallButton
        icon={iconOf(selected)}
        label={`Audio device: ${nameOf(selected)}`}
        size={size}
        onPress={() => (direct ? select(direct) : setOpen(!isOpen))}
      />
      {showsOthers ? (
        <View role="group" aria-label="Other audio devices" style={[styles.column, styles[opens]]}>
          {others.map((type) => (
            <CallButton
              key={type}
              icon={iconOf(type)}
              label={nameOf(type)}
              size={size}
              onPress={() => {
                setOpen(false);
                select(type);
              }}
            />
          ))}
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  column: { position: 'absolute', zIndex: 20, left: 0, right: 0, alignItems: 'center', gap: 14 },
  above: { bottom: '100%', paddingBottom: 14 },
  below: { top: '100%', paddingTop: 14 },
});

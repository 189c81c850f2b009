import { type ReactElement, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { PopupMenu, PopupMenuDivider, PopupMenuItem } from '../../../core/ui/PopupMenu';
import { availableAudioDeviceNames, availableAudioDevicesIconsMap } from '../../../foundation/audioDeviceNames';
import { BarButton } from '../../bar/BarButton';
import { type CallMenuEntry, callMenu } from './callMenuEntries';
import type { CallOverlayProps } from './CallOverlayProps';

interface CallMenuProps {
  bar: CallOverlayProps;
  isEstablished: boolean;
}

/** The call bar's menu button, and the menu that it opens. */
export function CallMenu({ bar, isEstablished }: CallMenuProps): ReactElement {
  const place = useRef<View>(null);
  const [open, setOpen] = useState<'menu' | 'devices' | null>(null);
  /** The menu is gone before anything that it starts. */
  const choose = (run: () => void): void => {
    setOpen(null);
    run();
  };
  return (
    <>
      <View ref={place} style={styles.place}>
        <BarButton icon="menu" label="Menu" size={28} onPress={() => setOpen(open ? null : 'menu')} />
      </View>
      <PopupMenu
        visible={open !== null}
        anchor={place}
        label="Menu"
        onDismiss={() => setOpen(open === 'devices' ? 'menu' : null)}
      >
        {open === 'devices' ? (
          <Devices bar={bar} back={() => setOpen('menu')} choose={choose} />
        ) : (
          callMenu(isEstablished, bar).map((entry, index) => (
            <Entry
              key={typeof entry === 'object' ? entry.label : `${entry} ${index}`}
              entry={entry}
              choose={choose}
              showDevices={() => setOpen('devices')}
            />
          ))
        )}
      </PopupMenu>
    </>
  );
}

interface EntryProps {
  entry: CallMenuEntry;
  choose(run: () => void): void;
  showDevices(): void;
}

function Entry({ entry, choose, showDevices }: EntryProps): ReactElement {
  if (entry === 'divider') return <PopupMenuDivider />;
  if (entry === 'gap') return <View style={styles.gap} />;
  if (entry === 'devices') return <PopupMenuItem opens label="Audio device" icon="volume-high" onPress={showDevices} />;
  const { run, ...shown } = entry;
  return <PopupMenuItem {...shown} onPress={() => choose(run)} />;
}

interface DevicesProps {
  bar: CallOverlayProps;
  back(): void;
  choose(run: () => void): void;
}

const Devices = ({ bar, back, choose }: DevicesProps): ReactElement => (
  <>
    <PopupMenuItem isFirst icon="chevron-left" label="Back" onPress={back} />
    <PopupMenuDivider />
    {bar.availableAudioDevices?.map((type) => {
      const name = availableAudioDeviceNames[type] ?? type;
      const isSelected = type === bar.selectedAudioDevice;
      return (
        <PopupMenuItem
          key={type}
          icon={availableAudioDevicesIconsMap[type] ?? 'phone-in-talk'}
          label={isSelected ? `✓ ${name}` : name}
          onPress={() => choose(() => bar.selectAudioDevice?.(type))}
        />
      );
    })}
  </>
);

const styles = StyleSheet.create({
  /** As high as the bar: the menu hangs below it. */
  place: { alignSelf: 'stretch', justifyContent: 'center' },
  /** So that nobody hangs up by a slip of the finger. */
  gap: { height: 24 },
});

import { type ReactElement, useEffect, useMemo } from 'react';
import { Modal, Pressable, ScrollView, StyleSheet } from 'react-native';
import { everyOrientation } from '../../core/ui/DialogWindow';
import { darkMode } from '../../core/ui/darkMode';
import { Icon } from '../../core/ui/Icon';
import { useBackButton, useWindowSize } from '../../core/ui/screen';
import { TouchMargin } from '../../core/ui/TouchMargin';
import { timestampedLog } from '../../foundation/log';
import type { Insets } from '../../platform/app';
import { phone } from '../../platform/phone';
import { LocationBubble } from './LocationBubble';
import { type RecordSources, wholeRecord } from './locationRecord';
import { type LocationRecords, positionsIn, type TrailPoint, trailOf } from './locationTrail';

export interface FullScreenMapProps extends RecordSources {
  /** The way that its bubble has shown. */
  captured: readonly TrailPoint[];
  ownerName: string;
  peerName: string;
  insets: Insets;
  onClose(): void;
}

/** The map of a bubble over the whole screen. It goes on following whoever shares. */
export function FullScreenMap({
  captured,
  onClose,
  ownerName,
  peerName,
  ...sources
}: FullScreenMapProps): ReactElement {
  const { message } = sources;
  const { height, width } = useWindowSize();
  const trail = useWholeWay(message._id, sources.records, captured);
  useBackButton(true, onClose);
  return (
    <Modal animationType="fade" supportedOrientations={[...everyOrientation]} onRequestClose={onClose}>
      <ScrollView
        style={{ backgroundColor: darkMode.getTheme().background }}
        contentContainerStyle={[styles.page, withInsets(sources.insets)]}
      >
        <LocationBubble
          currentMessage={message}
          metadata={wholeRecord(sources)}
          trail={trail}
          ownerName={ownerName}
          peerName={peerName}
          insets={withStatusBar(sources.insets)}
          fullScreen
        />
      </ScrollView>
      <Pressable
        role="button"
        aria-label="Close map"
        onPress={onClose}
        style={[styles.close, { top: width > height ? 24 : 140 }]}
      >
        <TouchMargin by={8} />
        <Icon name="close" size={36} color="white" />
      </Pressable>
    </Modal>
  );
}

function useWholeWay(id: string, records: LocationRecords, captured: readonly TrailPoint[]): readonly TrailPoint[] {
  const known = useMemo(() => trailOf(records), [records]);
  const trail = captured.length > known.length ? captured : known;
  useEffect(() => {
    timestampedLog('[location] [fullscreen] open track', ...countsOf(id, records, captured, trail));
  }, [id, records, captured, trail]);
  return trail;
}

/** Android's window may begin under its status bar without saying so. */
function withStatusBar(insets: Insets): Insets {
  const top = insets.top || (phone.device.os === 'android' ? phone.window.insets().top : 0);
  return { ...insets, top };
}

function withInsets(insets: Insets): object {
  const { bottom, left, right, top } = withStatusBar(insets);
  return { paddingTop: top, paddingBottom: bottom, paddingLeft: left, paddingRight: right };
}

/** For a support request: whether a short way was shared like that, or couldn't be read. It names no place. */
function countsOf(
  id: string,
  records: LocationRecords = [],
  captured: readonly TrailPoint[],
  used: readonly TrailPoint[],
): string[] {
  const ticks = records.filter(({ action }) => action === 'location');
  const dropped = ticks.length - positionsIn(records).length;
  const withoutValue = ticks.filter(({ value }) => !value).length;
  const sealed = ticks.filter(({ value }) => typeof value === 'string').length;
  const facts = {
    bubble: id,
    rawEntries: records.length,
    locationTicks: ticks.length,
    derivedPoints: trailOf(records).length,
    capturedPoints: captured.length,
    usingPoints: used.length,
    validPoints: used.length,
    droppedNoValue: withoutValue,
    droppedBadCoords: dropped - withoutValue,
    looksStillEncrypted: sealed,
    allMessagesAvailable: dropped === 0,
  };
  return Object.entries(facts).map(([name, fact]) => `${name}=${fact}`);
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, alignItems: 'center', justifyContent: 'center' },
  /** Between the map's own buttons, which stand along its left edge and in its middle. */
  close: {
    position: 'absolute',
    left: 88,
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 28,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
});

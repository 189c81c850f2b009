import { type ReactElement, useState } from 'react';
import { Pressable, StyleSheet, type TextStyle, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import { TouchMargin } from '../../core/ui/TouchMargin';
import { NetworkSpeedometer } from '../../quality/NetworkSpeedometer';
import { FiguresPanel } from '../call/video/FiguresPanel';
import type { Area } from '../call/video/useDragged';
import type { Point } from '../call/video/zoom';
import { FloatingPanel } from './floatingPanels';
import { type Line, lineRows } from './lineRows';
import type { RoomScreen } from './RoomScreen';
import { useNow } from './useRoomNews';

const GAUGE_HEIGHT = 140;

interface LineFiguresProps {
  screen: RoomScreen;
  area: Area;
  isOpen: boolean;
  setOpen(isOpen: boolean): void;
}

/** How fast everybody's pictures come, for whoever wonders why one of them stutters. */
export function LineFigures({ area, isOpen, screen, setOpen }: LineFiguresProps): ReactElement {
  const [place, setPlace] = useState<Point | null>(null);
  const below = { ...area, top: area.top + GAUGE_HEIGHT };
  return (
    <>
      <FiguresPanel free={area} isOpen={isOpen} setOpen={setOpen}>
        <NetworkSpeedometer call={screen.call} showResolution />
      </FiguresPanel>
      {isOpen ? (
        <FloatingPanel label="Connections" area={below} slip={5} corner="left" place={place} setPlace={setPlace}>
          <Table screen={screen} close={() => setOpen(false)} />
        </FloatingPanel>
      ) : null}
    </>
  );
}

function Table({ close, screen: { call, stage } }: { screen: RoomScreen; close(): void }): ReactElement {
  useNow();
  const figuresOf = (id: string): Line['figures'] => stage.figures.lines.get(id) ?? null;
  const own = { id: call.id, address: call.localIdentity.uri, isOwn: true, isStalled: false };
  const others = stage.others.map(({ id, identity }) => ({
    id,
    address: identity.uri,
    isOwn: false,
    isStalled: stage.figures.stalled.has(id),
  }));
  return (
    <View style={styles.table}>
      {lineRows([own, ...others].map((line) => ({ ...line, figures: figuresOf(line.id) }))).map(
        ({ id, isStalled, text }) => (
          <Text key={id} numberOfLines={1} style={[styles.line, asWritten, isStalled && styles.stalled]}>
            {text}
          </Text>
        ),
      )}
      <Pressable
        role="button"
        aria-label="Close stats overlay"
        onPress={close}
        style={({ pressed }) => [styles.close, pressed && styles.pressed]}
      >
        <TouchMargin by={10} />
        <Icon name="close" size={14} color="white" />
      </Pressable>
    </View>
  );
}

/** Columns stand below each other. */
const asWritten = { whiteSpace: 'pre' } as TextStyle;

const styles = StyleSheet.create({
  pressed: { opacity: 0.6 },
  table: { maxWidth: 320, padding: 10, paddingRight: 34, backgroundColor: 'rgba(0, 0, 0, 0.65)' },
  line: { color: 'white', fontFamily: 'monospace', fontSize: 11, lineHeight: 17, letterSpacing: 0 },
  stalled: { color: '#FFC107' },
  close: {
    position: 'absolute',
    top: 6,
    right: 6,
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 11,
    backgroundColor: 'rgba(255, 255, 255, 0.2)',
  },
});

import { type ReactElement, type ReactNode, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { fingersAreOurs } from '../../../core/ui/fingersAreOurs';
import { BarButton } from '../../bar/BarButton';
import { type Area, useDragged } from './useDragged';
import type { Point } from './zoom';

export interface FiguresPanelProps {
  isOpen: boolean;
  setOpen(open: boolean): void;
  /** What the panel may cover of the window. */
  free: Area;
  children: ReactNode;
}

const SIZE = { width: 200, height: 140 };
const SLIP = 15;

/** Figures of the call that stay in sight without the controls, wherever the user wants them. */
export function FiguresPanel({ children, free, isOpen, setOpen }: FiguresPanelProps): ReactElement {
  const [place, setPlace] = useState<Point | null>(null);
  const home = { x: free.left, y: free.top };
  const area = { ...free, right: free.right - SIZE.width, bottom: free.bottom - SIZE.height };
  const { at, touches } = useDragged({ area, home, place, setPlace, slip: SLIP });
  if (!isOpen)
    return (
      <View style={[styles.layer, { left: home.x, top: home.y }]}>
        <BarButton
          icon="information-outline"
          label="Show bandwidth"
          size={18}
          background="rgba(0, 0, 0, 0.45)"
          onPress={() => setOpen(true)}
        />
      </View>
    );
  return (
    <View {...touches} style={[styles.layer, fingersAreOurs, { left: at.x, top: at.y }]}>
      <Pressable role="button" aria-label="Hide bandwidth" style={styles.panel} onPress={() => setOpen(false)}>
        {children}
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { position: 'absolute', zIndex: 14 },
  panel: { minWidth: SIZE.width, padding: 8, borderRadius: 12, backgroundColor: 'rgba(0, 0, 0, 0.55)' },
});

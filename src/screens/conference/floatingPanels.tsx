import { type ReactElement, type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { fingersAreOurs } from '../../core/ui/fingersAreOurs';
import { useWindowSize } from '../../core/ui/screen';
import { useWindowEdges } from '../../core/ui/windowEdges';
import { BAR_HEIGHT } from '../call/CallOverlay';
import { type Area, useDragged } from '../call/video/useDragged';
import type { Point, Size } from '../call/video/zoom';

const EDGE = 8;

/** Where small things may lie: clear of the phone's own camera, and of the bar while that is there. */
export function useFreeArea(isFullScreen: boolean): Area {
  const { height, width } = useWindowSize();
  const { bottom, left, right, top } = useWindowEdges().covered;
  return {
    left: left + EDGE,
    top: top + EDGE + (isFullScreen ? 0 : BAR_HEIGHT),
    right: width - right - EDGE,
    bottom: height - bottom - EDGE,
  };
}

export interface FloatingPanelProps {
  label: string;
  area: Area;
  /** As wide and high as its content when left out. */
  size?: Size;
  /** How far a finger may slip before it drags. */
  slip: number;
  /** Of the area, until somebody has moved it. */
  corner: 'left' | 'right';
  place: Point | null;
  setPlace(place: Point): void;
  children: ReactNode;
}

/** Something small over the room that people push out of the way. */
export function FloatingPanel(props: FloatingPanelProps): ReactElement {
  const { area, children, corner, label, place, setPlace, size, slip } = props;
  const [measured, setMeasured] = useState<Size>({ width: 0, height: 0 });
  const { height, width } = size ?? measured;
  const free = { ...area, right: area.right - width, bottom: area.bottom - height };
  const home = { x: corner === 'left' ? free.left : free.right, y: free.top };
  const { at, touches } = useDragged({ area: free, home, place, setPlace, slip });
  return (
    <View
      role="group"
      aria-label={label}
      {...touches}
      onLayout={({ nativeEvent: { layout } }) => {
        if (!size && (layout.width !== width || layout.height !== height)) setMeasured(layout);
      }}
      style={[styles.panel, fingersAreOurs, size, { left: at.x, top: at.y }]}
    >
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  panel: {
    position: 'absolute',
    zIndex: 8,
    borderRadius: 12,
    overflow: 'hidden',
    boxShadow: '0 4px 14px rgba(0, 0, 0, 0.5)',
  },
});

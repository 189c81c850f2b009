import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { MapButton } from './MapButton';
import { MAX_ZOOM, MIN_ZOOM } from './tileGeometry';

export interface PreviewFrameProps {
  width: number;
  height: number;
  zoom: number;
  onZoom(step: 1 | -1): void;
  /** Along the foot of the map. */
  caption: string;
  note?: string | null;
  /** The map, and what lies on it. */
  children: ReactNode;
  /** Under the buttons for nearer and farther. */
  button?: ReactNode;
}

export const PREVIEW_BUTTON = { size: 32, glyph: 18 };

/** A map inside a dialog. */
export const PreviewFrame = ({
  button,
  caption,
  children,
  height,
  note,
  onZoom,
  width,
  zoom,
}: PreviewFrameProps): ReactElement => (
  <View style={[styles.frame, { width, height }]}>
    {children}
    <View style={styles.buttons}>
      <MapButton
        {...PREVIEW_BUTTON}
        icon="plus"
        label="Zoom in"
        disabled={zoom >= MAX_ZOOM}
        onPress={() => onZoom(1)}
      />
      <MapButton
        {...PREVIEW_BUTTON}
        icon="minus"
        label="Zoom out"
        disabled={zoom <= MIN_ZOOM}
        onPress={() => onZoom(-1)}
      />
      {button}
    </View>
    <View style={styles.strip}>
      <Text numberOfLines={1} style={styles.text}>
        {caption}
      </Text>
      {note ? (
        <Text numberOfLines={1} style={styles.text}>
          {note}
        </Text>
      ) : null}
    </View>
  </View>
);

const styles = StyleSheet.create({
  frame: { alignSelf: 'center', borderRadius: 8, overflow: 'hidden', userSelect: 'none' },
  buttons: { position: 'absolute', right: 8, top: 8, gap: 10 },
  strip: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    paddingHorizontal: 8,
    paddingVertical: 3,
    backgroundColor: 'rgba(0,0,0,0.55)',
    pointerEvents: 'none',
  },
  text: { fontSize: 11, lineHeight: 15, textAlign: 'center', color: 'white' },
});

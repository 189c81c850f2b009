import { type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { Animated, Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { useBackButton, useWindowSize } from '../../core/ui/screen';
import { useWindowEdges } from '../../core/ui/windowEdges';
import { BarButton } from '../bar/BarButton';

const SLIDE_MS = 300;

export interface ConferenceDrawerProps {
  show: boolean;
  /** The drawer stays open until its owner closes it. */
  close(): void;
  isLandscape?: boolean;
  showBackdrop?: boolean;
  title?: string;
  children: ReactNode;
}

/** A panel that slides in from the right, over what was there. */
export function ConferenceDrawer(props: ConferenceDrawerProps): ReactElement | null {
  const { children, close, isLandscape = false, show, showBackdrop = true, title } = props;
  const { width } = useWindowSize();
  const { bottom, right, top } = useWindowEdges().covered;
  useBackButton(show, close);
  const [progress] = useState(() => new Animated.Value(0));
  /** "moving" also while it goes: its content stays until it is out of sight. */
  const [stage, setStage] = useState<'away' | 'moving' | 'open'>('away');
  if (show && stage === 'away') setStage('moving');
  if (!show && stage === 'open') setStage('moving');

  useEffect(() => {
    const slide = Animated.timing(progress, { toValue: show ? 1 : 0, duration: SLIDE_MS, useNativeDriver: false });
    slide.start(({ finished }) => {
      if (finished) setStage(show ? 'open' : 'away');
    });
    return () => slide.stop();
  }, [progress, show]);

  if (stage === 'away') return null;
  const left = progress.interpolate({ inputRange: [0, 1], outputRange: [width, isLandscape ? 0.2 * width : 0] });
  return (
    <View style={styles.layer}>
      {stage === 'open' ? (
        <Pressable
          role="button"
          aria-label="Close"
          tabIndex={-1}
          onPress={close}
          style={[styles.whole, showBackdrop && styles.dimmed]}
        />
      ) : null}
      <Animated.View
        role="dialog"
        aria-label={title ?? 'Drawer'}
        style={[
          styles.panel,
          { paddingTop: 10 + top, paddingRight: 10 + right, paddingBottom: 10 + bottom },
          { width: isLandscape ? 0.8 * width : width, opacity: progress, transform: [{ translateX: left }] },
        ]}
      >
        <View style={styles.bar}>
          <BarButton icon="arrow-left" label="Back" size={24} color="black" onPress={close} />
          {title ? (
            <Text role="heading" style={styles.title}>
              {title}
            </Text>
          ) : null}
        </View>
        {children}
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, zIndex: 30, overflow: 'hidden' },
  whole: StyleSheet.absoluteFill,
  dimmed: { backgroundColor: 'rgba(0, 0, 0, 0.54)' },
  panel: { position: 'absolute', top: 0, bottom: 0, left: 0, padding: 10, backgroundColor: 'white' },
  bar: { flexDirection: 'row', flexShrink: 0, alignItems: 'center', gap: 8, minHeight: 44 },
  title: { color: 'black', fontSize: 20, lineHeight: 26 },
});

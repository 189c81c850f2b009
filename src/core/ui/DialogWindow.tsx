import { memo, type ReactElement, type ReactNode, useContext, useState } from 'react';
import { Modal, Pressable, StyleSheet, View, type ViewStyle } from 'react-native';
import { Portal } from 'react-native-paper';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import type { Insets } from '../../platform/app';
import { modalStyles } from './modalStyles';
import { useOpenDialog } from './openDialogs';
import { useBackButton, useCoveredByKeyboard } from './screen';

export const everyOrientation = ['portrait', 'landscape', 'landscape-left', 'landscape-right'] as const;

/** Between a dialog and the window's edges, at least. */
const EDGE = 16;
const noInsets: Insets = { top: 0, right: 0, bottom: 0, left: 0 };

export interface DialogWindowProps {
  visible: boolean;
  /** The phone's back button, or Escape on a keyboard. */
  onBack(): void;
  /** A tap beside the dialog; nothing happens without it. */
  onBackdropPress?: (() => void) | undefined;
  /** What a screen reader calls that tap. */
  backdropLabel?: string;
  children: ReactNode;
}

/**
 * A dimmed window over the whole app that fades in and out, with its content in the middle and clear of the keyboard.
 * The content begins anew with every opening. Closed, it costs next to nothing: screens keep dozens of them.
 */
export function DialogWindow({
  visible,
  onBack,
  onBackdropPress,
  backdropLabel = 'Close',
  children,
}: DialogWindowProps): ReactElement {
  const opening = useOpenings(visible);
  useBackButton(visible, onBack);
  useOpenDialog(visible);
  return (
    // Another one for each opening: what opens last lies above the windows that are open already.
    <Modal
      key={opening}
      transparent
      animationType="fade"
      supportedOrientations={[...everyOrientation]}
      visible={visible}
      onRequestClose={onBack}
    >
      <Portal.Host>
        <Backdrop label={backdropLabel} onPress={onBackdropPress}>
          <Content visible={visible}>{children}</Content>
        </Backdrop>
      </Portal.Host>
    </Modal>
  );
}

function Backdrop({
  label,
  onPress,
  children,
}: {
  label: string;
  onPress: (() => void) | undefined;
  children: ReactNode;
}): ReactElement {
  const keyboard = useCoveredByKeyboard();
  return (
    <View style={[modalStyles.overlay, useRoomAround(keyboard)]}>
      {onPress ? (
        <Pressable role="button" aria-label={label} tabIndex={-1} style={StyleSheet.absoluteFill} onPress={onPress} />
      ) : null}
      {children}
    </View>
  );
}

/** Clear of the system's bars, of the camera, and of the keyboard, which leaves a phone on its side little to give away. */
function useRoomAround(keyboard: number): ViewStyle {
  const { bottom, left, right, top } = useContext(SafeAreaInsetsContext) ?? noInsets;
  return {
    paddingTop: Math.max(EDGE, top),
    paddingRight: Math.max(EDGE, right),
    paddingBottom: keyboard ? keyboard + EDGE / 2 : Math.max(EDGE, bottom),
    paddingLeft: Math.max(EDGE, left),
  };
}

/** A closed dialog fades out as it was, though its owner has emptied it already. */
const Content = memo(
  ({ children }: { visible: boolean; children: ReactNode }) => children,
  (_, next) => !next.visible,
);

/** Counts them: a dialog that opens again while it fades out is a new one. */
function useOpenings(visible: boolean): number {
  const [last, setLast] = useState({ visible, openings: 0 });
  if (visible !== last.visible) setLast({ visible, openings: last.openings + (visible ? 1 : 0) });
  return last.openings;
}

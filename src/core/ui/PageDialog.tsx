import type { ReactElement, ReactNode } from 'react';
import { Modal, View } from 'react-native';
import type { Insets } from '../../platform/app';
import { everyOrientation } from './DialogWindow';
import { useModalColors } from './paperTheme';
import { useBackButton } from './screen';

export interface PageDialogProps {
  visible: boolean;
  label: string;
  insets: Insets;
  /** The phone's back button, or Escape on a keyboard. */
  onBack(): void;
  children: ReactNode;
}

/** A dialog with so much to read that it takes the whole screen. */
export function PageDialog({ children, insets, label, onBack, visible }: PageDialogProps): ReactElement {
  const { bottom, left, right, top } = insets;
  const { surface } = useModalColors();
  useBackButton(visible, onBack);
  return (
    <Modal
      animationType="slide"
      visible={visible}
      onRequestClose={onBack}
      supportedOrientations={[...everyOrientation]}
    >
      <View
        role="dialog"
        aria-label={label}
        style={{
          flex: 1,
          backgroundColor: surface,
          paddingTop: top,
          paddingRight: right,
          paddingBottom: bottom,
          paddingLeft: left,
        }}
      >
        {children}
      </View>
    </Modal>
  );
}

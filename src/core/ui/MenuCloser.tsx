import type { ReactElement } from 'react';
import { Pressable, StyleSheet } from 'react-native';

/** Behind an open menu: a tap beside it only closes it. */
export const MenuCloser = ({ close, zIndex = 0 }: { close(): void; zIndex?: number }): ReactElement => (
  <Pressable
    role="button"
    aria-label="Close menu"
    tabIndex={-1}
    style={[StyleSheet.absoluteFill, { zIndex }]}
    onPress={close}
  />
);

import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { ActivityIndicator, Portal, Text } from 'react-native-paper';

/** Covers the app while a new phone fetches its messages for the first time. */
export const SyncOverlay = (): ReactElement => (
  <Portal>
    <View style={styles.cover} role="alert">
      <ActivityIndicator size="large" color="#D32F2F" />
      <Text variant="titleLarge" style={styles.title}>
        Sync messages from server...
      </Text>
    </View>
  </Portal>
);

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFill,
    zIndex: 9999,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    backgroundColor: 'rgba(0,0,0,0.2)',
  },
  /** By day the cards under it are nearly white, too. */
  title: { paddingHorizontal: 12, borderRadius: 8, color: 'white', backgroundColor: 'rgba(0, 0, 0, 0.7)' },
});

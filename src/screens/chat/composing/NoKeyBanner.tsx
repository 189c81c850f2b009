import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';

/** In the composer's place on a phone that can't sign or open messages. */
export const NoKeyBanner = (): ReactElement => (
  <View role="alert" style={styles.banner}>
    <Text style={[styles.text, styles.title]}>Cannot send messages</Text>
    <Text style={styles.text}>
      No private key on this device. Go to Menu &gt; My private key to restore or generate one.
    </Text>
  </View>
);

const styles = StyleSheet.create({
  banner: {
    gap: 2,
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderTopWidth: 1,
    borderTopColor: '#8e0000',
    backgroundColor: '#c62828',
  },
  text: { fontSize: 13, lineHeight: 18, letterSpacing: 0, color: 'white' },
  title: { fontSize: 15, lineHeight: 20, fontWeight: 'bold' },
});

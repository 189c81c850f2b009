import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';

export const NoKeyWarning = (): ReactElement => (
  <View role="alert" style={styles.warning}>
    <Text style={styles.warningTitle}>No private key on this device</Text>
    <Text style={styles.warningText}>
      To use messaging, you need a private key. Go to Menu &gt; My private key and select an option to restore or
      generate a private key.
    </Text>
  </View>
);

/** Calls from carers are answered by themselves. */
export const CaregiverNotice = (): ReactElement => (
  <View role="status" style={styles.caregiver}>
    <Text style={styles.caregiverText}>Hands-Free Caregiver Calls</Text>
  </View>
);

const styles = StyleSheet.create({
  warning: {
    gap: 2,
    paddingVertical: 10,
    paddingHorizontal: 16,
    borderBottomWidth: 1,
    borderBottomColor: '#8e0000',
    backgroundColor: '#c62828',
  },
  warningTitle: { fontSize: 15, lineHeight: 20, fontWeight: '700', color: 'white' },
  warningText: { fontSize: 13, lineHeight: 18, color: 'white' },
  caregiver: { alignItems: 'center', padding: 8, borderWidth: 1, borderColor: 'white' },
  caregiverText: { fontSize: 22, lineHeight: 28, textAlign: 'center', color: 'red' },
});

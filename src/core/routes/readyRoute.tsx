import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { operations } from '../operations';

export const readyRoute = operations({
  /** Until the home screen is built. */
  ready(): ReactNode {
    return (
      <View style={styles.home}>
        <Text variant="titleLarge">{this.state.accountId}</Text>
      </View>
    );
  },
});

const styles = StyleSheet.create({
  home: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});

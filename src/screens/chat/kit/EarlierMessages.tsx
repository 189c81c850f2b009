import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from 'react-native-paper';

interface EarlierMessagesProps {
  isLoading: boolean;
  onPress: (() => void) | undefined;
}

/** Stands above the oldest message that is loaded. */
export const EarlierMessages = ({ isLoading, onPress }: EarlierMessagesProps): ReactElement => (
  <View style={styles.line}>
    <Button mode="contained-tonal" compact icon="history" loading={isLoading} disabled={isLoading} onPress={onPress}>
      Load earlier messages
    </Button>
  </View>
);

const styles = StyleSheet.create({ line: { alignItems: 'center', padding: 8 } });

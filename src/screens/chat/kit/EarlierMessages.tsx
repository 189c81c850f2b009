import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from 'react-native-paper';
import { noteGround } from './Note';

interface EarlierMessagesProps {
  isLoading: boolean;
  onPress: (() => void) | undefined;
}

/** Stands above the oldest message that is loaded. */
export const EarlierMessages = ({ isLoading, onPress }: EarlierMessagesProps): ReactElement => (
  <View style={styles.line}>
    <Button
      compact
      mode="contained"
      icon="history"
      loading={isLoading}
      buttonColor={noteGround()}
      textColor="white"
      labelStyle={styles.label}
      style={styles.button}
      onPress={onPress}
    >
      Load earlier messages
    </Button>
  </View>
);

const styles = StyleSheet.create({
  line: { alignItems: 'center', padding: 8 },
  button: { borderRadius: 16 },
  label: { fontSize: 13, lineHeight: 18, marginVertical: 7 },
});

import type { ReactElement } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { useDialogMapSize } from '../../core/ui/DialogCard';
import { useModalColors } from '../../core/ui/paperTheme';
import type { ShareDialog } from '../../location/state';
import { DestinationMap, type DestinationMapProps } from './DestinationMap';

export interface MeetingPlaceProps extends Omit<DestinationMapProps, 'height'> {
  status: ShareDialog['destinationStatus'];
}

const HEIGHT = 240;

/** Where somebody has proposed to meet. Short links must be followed first. */
export function MeetingPlace({ status, ...map }: MeetingPlaceProps): ReactElement {
  const size = useDialogMapSize(HEIGHT);
  const { danger, panel, textSecondary } = useModalColors();
  if (map.destination) return <DestinationMap {...map} height={HEIGHT} />;
  const hasFailed = status === 'failed';
  return (
    <View style={[styles.waiting, size, { backgroundColor: panel }]}>
      {hasFailed ? null : <ActivityIndicator color={textSecondary} />}
      <Text
        numberOfLines={2}
        style={[styles.text, hasFailed ? [styles.failed, { color: danger }] : { color: textSecondary }]}
      >
        {hasFailed ? "Couldn't read the map link — cancel and try another" : 'Resolving destination…'}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  waiting: {
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    paddingHorizontal: 16,
    borderRadius: 8,
  },
  text: { fontSize: 14, lineHeight: 20, textAlign: 'center' },
  failed: { fontWeight: 'bold' },
});

import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { ThreeStopSlider, type ThreeStopSliderProps } from '../preferences/ThreeStopSlider';

/** Metres around the start of a share within which nobody sees the user. */
const stops = [
  { value: 0, label: 'Off' },
  { value: 500, label: '500 m' },
  { value: 2000, label: '2 km' },
  { value: 4000, label: '4 km' },
  { value: 8000, label: '8 km' },
];

export const PrivacyRadiusSlider = (
  slider: Omit<ThreeStopSliderProps<number>, 'stops' | 'spokenPrefix' | 'isTitleCentred'>,
): ReactElement => (
  <View style={styles.column}>
    <ThreeStopSlider {...slider} isTitleCentred stops={stops} spokenPrefix="Privacy radius " />
  </View>
);

const styles = StyleSheet.create({ column: { alignSelf: 'center', width: '100%', maxWidth: 280 } });

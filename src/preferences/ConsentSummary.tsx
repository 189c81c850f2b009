import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import {
  callRecordingDisclaimer,
  conferenceRecordingDisclaimer,
  type Disclaimer,
  locationDisclaimer,
} from '../core/ui/disclaimers';
import { useModalColors } from '../core/ui/paperTheme';
import { Explanation, Section } from './Section';

const rows: [label: string, disclaimer: Disclaimer][] = [
  ['Location sharing', locationDisclaimer],
  ['Call recording', callRecordingDisclaimer],
  ['Conference recording', conferenceRecordingDisclaimer],
];

function answerTo(disclaimer: Disclaimer): string | null {
  if (!disclaimer.readAcknowledged()) return null;
  const at = disclaimer.readAcknowledgedAt();
  return at ? new Date(at).toLocaleString() : 'agreed (timestamp not recorded)';
}

/** To what the user has agreed, and when, as it was when the preferences opened. */
export function ConsentSummary(): ReactElement {
  const [answers] = useState(() => rows.map(([, disclaimer]) => answerTo(disclaimer)));
  const { textSecondary } = useModalColors();
  return (
    <Section title="Disclaimers">
      <Explanation>When you agreed to each consent prompt.</Explanation>
      {rows.map(([label], place) => (
        <View key={label} style={styles.row}>
          <Text style={styles.text}>{label}</Text>
          <Text style={[styles.text, { color: textSecondary }, !answers[place] && styles.open]}>
            {answers[place] ?? 'not yet agreed'}
          </Text>
        </View>
      ))}
    </Section>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 12 },
  text: { fontSize: 14, lineHeight: 20, letterSpacing: 0 },
  open: { opacity: 0.6 },
});

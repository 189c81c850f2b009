import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { PlatformToggle } from '../../core/ui/PlatformToggle';
import { isConferenceUri } from '../../foundation/addresses';
import { toggled } from './tagRules';

export interface ContactSwitchesProps {
  uri: string;
  tags: readonly string[];
  /** The account's own switch. */
  readReceipts: boolean;
  change(tags: string[]): void;
}

/** What a contact may do and hear. Each switch is a tag. */
export function ContactSwitches({ change, readReceipts, tags, uri }: ContactSwitchesProps): ReactElement {
  const isFavorite = tags.includes('favorite');
  const isRoom = tags.includes('conference') || isConferenceUri(uri);
  const toggle = (tag: string) => () => change(toggled(tags, tag));
  return (
    <View>
      {tags.includes('test') ? null : (
        <PlatformToggle
          label={readReceipts ? 'Read receipts' : 'Read receipts disabled for account'}
          value={readReceipts && !tags.includes('noread')}
          disabled={!readReceipts}
          onValueChange={toggle('noread')}
          style={!readReceipts && styles.disabled}
        />
      )}
      {isFavorite ? (
        <PlatformToggle label="Caregiver" value={tags.includes('caregiver')} onValueChange={toggle('caregiver')} />
      ) : null}
      {isFavorite && !isRoom ? (
        <PlatformToggle label="Auto answer" value={tags.includes('autoanswer')} onValueChange={toggle('autoanswer')} />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ disabled: { opacity: 0.4 } });

import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Choices } from '../core/ui/Choices';
import { PlatformToggle } from '../core/ui/PlatformToggle';
import { type PickedMessages, periods } from '../transfer/periods';

const ages = [
  { value: 'any', label: 'Any time' },
  { value: 'before', label: 'Older than' },
  { value: 'after', label: 'Newer than' },
] as const;

export interface MessagePickerProps {
  picked: PickedMessages;
  pick(picked: PickedMessages): void;
}

/** Which part of a conversation: whose, and how old. */
export function MessagePicker({ picked, pick }: MessagePickerProps): ReactElement {
  const { age, days, incoming, outgoing } = picked;
  return (
    <>
      <View style={styles.directions}>
        <PlatformToggle
          label="Received"
          value={incoming}
          onValueChange={(value) => pick({ ...picked, incoming: value })}
        />
        <PlatformToggle label="Sent" value={outgoing} onValueChange={(value) => pick({ ...picked, outgoing: value })} />
      </View>
      <Choices label="Age" choices={ages} chosen={age} choose={(value) => pick({ ...picked, age: value })} />
      {age === 'any' ? null : (
        <Choices
          label={age === 'before' ? 'Older than' : 'Newer than'}
          choices={periods}
          chosen={days}
          choose={(value) => pick({ ...picked, days: value })}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({ directions: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 28 } });

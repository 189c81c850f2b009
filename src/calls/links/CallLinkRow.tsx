import { type ReactElement, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { IconButton, Text } from 'react-native-paper';
import { Field } from '../../core/ui/Field';
import type { IconName } from '../../core/ui/icons';
import { useModalColors } from '../../core/ui/paperTheme';
import { Pill } from '../../core/ui/Pill';
import { pressAndHold } from '../../core/ui/pressAndHold';
import { Separator } from '../../core/ui/Separator';
import { type CallLink, isExpired, usageText, validities } from './callLinkRules';

export const LONGEST_NAME = 100;

export interface CallLinkRowProps {
  link: CallLink;
  address: string;
  isFirst: boolean;
  isBusy: boolean;
  editing: 'name' | 'validity' | null;
  edit(what: 'name' | 'validity' | null): void;
  copy(): void;
  share(): void;
  rename(typed: string): void;
  extend(ms: number): void;
  remove(): void;
}

export function CallLinkRow(row: CallLinkRowProps): ReactElement {
  const { link, address, isFirst, isBusy, editing, edit, copy, share, rename, extend, remove } = row;
  const { link: linkColor, textSecondary } = useModalColors();
  const [now] = useState(() => Date.now());
  const isOver = isExpired(link, now);
  const { name } = link;
  const button = (icon: IconName, label: string, onPress: () => void, disabled = isBusy): ReactElement => (
    <IconButton icon={icon} size={20} accessibilityLabel={label} disabled={disabled} onPress={onPress} />
  );
  return (
    <View>
      {isFirst ? null : <Separator />}
      <View style={[styles.row, isOver && styles.over]}>
        {editing === 'name' ? (
          <NameField name={name} done={rename} />
        ) : (
          <Pressable role="button" aria-label={`Rename ${name}`} disabled={isBusy} onPress={() => edit('name')}>
            <Text numberOfLines={1} style={styles.name}>
              {name}
            </Text>
          </Pressable>
        )}
        <Text style={[styles.small, { color: textSecondary }]}>{usageText(link, now)}</Text>
        <Pressable {...(isOver ? {} : pressAndHold(copy))}>
          <Text style={[styles.small, { color: linkColor }]}>{address}</Text>
        </Pressable>
        <View style={styles.buttons}>
          {button('content-copy', `Copy the link for ${name}`, copy, isOver || isBusy)}
          {button('share-variant', `Share the link for ${name}`, share, isOver || isBusy)}
          {button('pencil', `Rename ${name}`, () => edit('name'))}
          {button('clock-plus-outline', `Change how long ${name} is valid`, () =>
            edit(editing === 'validity' ? null : 'validity'),
          )}
          <View style={styles.gap} />
          {button('delete-outline', `Remove ${name}`, remove)}
        </View>
        {editing === 'validity' ? (
          <>
            <Text style={styles.small}>Valid for</Text>
            <Validities value={null} onChoose={extend} />
          </>
        ) : null}
      </View>
    </View>
  );
}

export const Validities = ({ value, onChoose }: { value: number | null; onChoose(ms: number): void }): ReactElement => (
  <View style={styles.validities}>
    {validities.map(({ label, ms }) => (
      <Pill key={label} role="radio" label={label} isOn={ms === value} onPress={() => onChoose(ms)} />
    ))}
  </View>
);

/** Leaving the field saves, as its "done" does. */
function NameField({ name, done }: { name: string; done(typed: string): void }): ReactElement {
  const [typed, setTyped] = useState(name);
  return (
    <Field
      dense
      autoFocus
      label="Name"
      maxLength={LONGEST_NAME}
      value={typed}
      onChangeText={setTyped}
      returnKeyType="done"
      onBlur={() => done(typed)}
    />
  );
}

const styles = StyleSheet.create({
  row: { paddingVertical: 8, gap: 2 },
  over: { opacity: 0.6 },
  name: { fontSize: 15, lineHeight: 22, fontWeight: '700', writingDirection: 'auto' },
  small: { fontSize: 12, lineHeight: 17 },
  buttons: { flexDirection: 'row', alignItems: 'center', marginLeft: -8 },
  gap: { flex: 1 },
  validities: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
});

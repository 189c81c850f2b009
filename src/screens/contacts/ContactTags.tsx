import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton, Text } from 'react-native-paper';
import { Chip } from '../../core/ui/Chip';
import { DialogButton } from '../../core/ui/DialogButton';
import { Field } from '../../core/ui/Field';
import { useModalColors } from '../../core/ui/paperTheme';
import { isGroup, isRemovable, sanitizeTag, suggestions, tagLabel, toggled } from './tagRules';

export interface ContactTagsProps {
  tags: readonly string[];
  /** Those of all contacts. */
  existingGroups(): readonly string[];
  /** They can be changed now. */
  isEditing: boolean;
  edit(on: boolean): void;
  change(tags: string[]): void;
  /** The name of a new group while it is typed; empty when there is none. */
  type(name: string): void;
}

/** The groups of a contact. */
export function ContactTags({ change, edit, existingGroups, isEditing, tags, type }: ContactTagsProps): ReactElement {
  const { isDark, textSecondary } = useModalColors();
  const green = isDark ? '#66BB6A' : '#2E7D32';
  const groups = tags.filter((tag) => isGroup(tag, tags));
  return (
    <View style={styles.part}>
      <View style={styles.head}>
        <Text style={styles.caption}>Groups:</Text>
        <View style={styles.chips}>
          {groups.map((tag) => (
            <Chip
              key={tag}
              name={tagLabel(tag)}
              icon="close"
              action={`Remove tag ${tag}`}
              onPress={isEditing && isRemovable(tag) ? () => change(toggled(tags, tag)) : undefined}
            />
          ))}
          {groups.length === 0 ? <Text style={{ color: textSecondary }}>No tags</Text> : null}
        </View>
        <IconButton
          icon={isEditing ? 'check' : 'pencil'}
          iconColor={isEditing ? green : textSecondary}
          size={20}
          accessibilityLabel={isEditing ? 'Done editing tags' : 'Edit tags'}
          style={styles.button}
          onPress={() => edit(!isEditing)}
        />
      </View>
      {isEditing ? <MoreGroups tags={tags} existingGroups={existingGroups} change={change} type={type} /> : null}
    </View>
  );
}

function MoreGroups({
  change,
  existingGroups,
  tags,
  type,
}: Pick<ContactTagsProps, 'change' | 'existingGroups' | 'tags' | 'type'>): ReactElement {
  const [isNaming, setNaming] = useState(false);
  const [existing] = useState(existingGroups);
  const offered = suggestions(existing, tags);
  const add = (name: string): void => {
    if (name && !tags.includes(name)) change([...tags, name]);
  };
  return (
    <View style={styles.part}>
      {offered.length > 0 ? <Text style={styles.caption}>Existing groups</Text> : null}
      <View style={styles.chips}>
        {offered.map((name) => (
          <Chip key={name} name={tagLabel(name)} icon="plus" action={`Add group ${name}`} onPress={() => add(name)} />
        ))}
        <IconButton
          icon={isNaming ? 'close' : 'plus'}
          mode="outlined"
          size={18}
          accessibilityLabel={isNaming ? 'Cancel new group' : 'Create a new group'}
          style={styles.button}
          onPress={() => setNaming(!isNaming)}
        />
      </View>
      {isNaming ? <NewGroup add={add} type={type} /> : null}
    </View>
  );
}

/** Stays open for the next name. */
function NewGroup({ add, type }: { add(name: string): void; type(name: string): void }): ReactElement {
  const [text, setText] = useState('');
  const name = sanitizeTag(text);
  const tell = useEffectEvent(type);
  useEffect(() => tell(name), [name]);
  useEffect(() => () => tell(''), []);
  const addNewTagFromInput = (): void => {
    add(name);
    setText('');
  };
  return (
    <View style={styles.naming}>
      <Field
        autoFocus
        label="Add group"
        value={text}
        onChangeText={setText}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="done"
        submitBehavior="submit"
        onSubmitEditing={addNewTagFromInput}
        style={styles.name}
      />
      <DialogButton compact icon="plus" label="Add" disabled={!name} onPress={addNewTagFromInput} />
    </View>
  );
}

const styles = StyleSheet.create({
  part: { gap: 8 },
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  caption: { fontSize: 14, lineHeight: 28, letterSpacing: 0 },
  chips: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6, minHeight: 28 },
  button: { width: 32, height: 32, margin: 0, marginVertical: -2 },
  naming: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  name: { flex: 1 },
});

import { type ReactElement, useState } from 'react';
import { FlatList, Pressable, StyleSheet, View } from 'react-native';
import { IconButton, Text, TextInput } from 'react-native-paper';
import type { Contact } from '../contacts/contact';
import { Chip } from '../core/ui/Chip';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { Field } from '../core/ui/Field';
import { Icon } from '../core/ui/Icon';
import { useModalColors } from '../core/ui/paperTheme';
import { Pill } from '../core/ui/Pill';
import { PlatformToggle } from '../core/ui/PlatformToggle';
import { useWindowSize } from '../core/ui/screen';
import { userPart } from '../foundation/addressParts';
import { filterInvitableContacts, normalizeInvitees } from './invitableContacts';

export interface EditConferenceModalProps {
  show: boolean;
  close(): void;
  /** The room. */
  selectedContact: Contact;
  room: string;
  displayName: string;
  invitedParties: readonly string[];
  accountId: string;
  defaultDomain: string;
  allContacts: Contact[];
  saveConference(room: string, invitees: string[], name: string, muted: boolean): unknown;
}

/** A room's name, whom to invite whenever the user starts it, and whether it may disturb. */
export const EditConferenceModal = ({ show, ...form }: EditConferenceModalProps): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    <RoomEditor {...form} />
  </DialogWindow>
);

function RoomEditor(props: Omit<EditConferenceModalProps, 'show'>): ReactElement {
  const { allContacts, close, displayName, invitedParties, room, saveConference, selectedContact } = props;
  const [name, setName] = useState(displayName);
  const [muted, setMuted] = useState(selectedContact.tags.includes('muted'));
  const [isPicking, setPicking] = useState(false);
  const [invitees, setInvitees] = useState(() =>
    normalizeInvitees(invitedParties.length > 0 ? invitedParties : selectedContact.participants, props),
  );

  function toggleContact(uri: string): void {
    const [address] = normalizeInvitees([uri], props);
    if (!address) return;
    setInvitees(invitees.includes(address) ? invitees.filter((one) => one !== address) : [...invitees, address]);
  }
  function handleSave(): void {
    saveConference(selectedContact.uri, normalizeInvitees(invitees, props), name || selectedContact.uri, muted);
    close();
  }

  const chosen = <Invitees invitees={invitees} allContacts={allContacts} remove={toggleContact} />;
  if (isPicking) {
    const candidates = filterInvitableContacts(allContacts, props.accountId).filter(
      ({ uri }) => !invitees.includes(uri.trim().toLowerCase()),
    );
    return (
      <DialogCard key="picker" title="Configure conference">
        <Subtitle room={room} />
        <Text style={styles.heading}>People to invite when you join the room</Text>
        {chosen}
        <Picker candidates={candidates} pick={toggleContact} done={() => setPicking(false)} />
      </DialogCard>
    );
  }
  return (
    <DialogCard
      key="room"
      title="Configure conference"
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" onPress={close} />
          <DialogButton label="Save" icon="content-save" onPress={handleSave} />
        </>
      }
    >
      <Subtitle room={room} />
      <Field label="Conference name" value={name} onChangeText={setName} autoCapitalize="words" />
      <View style={styles.head}>
        <Text style={styles.heading}>People to invite when you join the room</Text>
        <IconButton
          icon="plus"
          mode="outlined"
          size={20}
          style={styles.add}
          accessibilityLabel="Add people to invite"
          onPress={() => setPicking(true)}
        />
      </View>
      <Hint>
        Pick from your Tesmo contacts. These addresses will be invited automatically when you start the conference.
      </Hint>
      {chosen}
      <PlatformToggle
        label="Mute notifications"
        description="Don't notify me about activity in this room."
        iconName={muted ? 'bell-off' : 'bell'}
        value={muted}
        onValueChange={setMuted}
      />
    </DialogCard>
  );
}

function Subtitle({ room }: { room: string }): ReactElement {
  return <Hint>{`Room ${room}`}</Hint>;
}

function Hint({ children }: { children: string }): ReactElement {
  const { textSecondary } = useModalColors();
  return <Text style={[styles.hint, { color: textSecondary }]}>{children}</Text>;
}

function Invitees({
  allContacts,
  invitees,
  remove,
}: {
  invitees: string[];
  allContacts: Contact[];
  remove(address: string): void;
}): ReactElement {
  if (invitees.length === 0) return <Hint>No one selected</Hint>;
  return (
    <View style={styles.pills}>
      {invitees.map((address) => {
        const label = labelForUri(address, allContacts);
        return (
          <Chip key={address} name={label} icon="close" action={`Remove ${label}`} onPress={() => remove(address)} />
        );
      })}
    </View>
  );
}

const filters = [
  ['favorite', 'Favorites'],
  ['calls', 'Calls'],
] as const;

function Picker({
  candidates,
  done,
  pick,
}: {
  candidates: Contact[];
  pick(address: string): void;
  done(): void;
}): ReactElement {
  const { height } = useWindowSize();
  const [search, setSearch] = useState('');
  const [tag, setTag] = useState<string | null>(null);
  const wanted = search.trim().toLowerCase();
  const found = candidates.filter(
    ({ name, tags, uri }) =>
      (!tag || tags.includes(tag)) && [name, uri].some((text) => text.toLowerCase().includes(wanted)),
  );
  return (
    <>
      <Field
        label=""
        aria-label="Search contacts"
        placeholder="Search contacts"
        value={search}
        onChangeText={setSearch}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="off"
        left={<TextInput.Icon icon="magnify" tabIndex={-1} accessibilityLabel="Search" />}
        right={
          <TextInput.Icon
            icon="check"
            accessibilityLabel="Done picking contacts — close the search section"
            onPress={done}
          />
        }
      />
      <FlatList
        style={{ height: 0.3 * height }}
        data={found}
        keyExtractor={({ uri }) => uri}
        keyboardShouldPersistTaps="handled"
        ListEmptyComponent={<Hint>No matching contacts.</Hint>}
        renderItem={({ item }) => (
          <Row
            contact={item}
            pick={() => {
              setSearch('');
              pick(item.uri);
            }}
          />
        )}
      />
      <View style={styles.pills}>
        {filters.map(([filter, label]) => (
          <Pill
            key={filter}
            label={label}
            isOn={tag === filter}
            onPress={() => setTag(tag === filter ? null : filter)}
          />
        ))}
      </View>
    </>
  );
}

function Row({ contact: { name, uri }, pick }: { contact: Contact; pick(): void }): ReactElement {
  const { textSecondary } = useModalColors();
  const shown = name.trim() || userPart(uri);
  return (
    <Pressable role="checkbox" aria-checked={false} aria-label={shown} style={styles.row} onPress={pick}>
      <Icon name="checkbox-blank-outline" size={22} color={textSecondary} />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.name}>
          {shown}
        </Text>
        {uri === shown ? null : <Hint>{uri}</Hint>}
      </View>
    </Pressable>
  );
}

/** What people know somebody by. */
function labelForUri(address: string, contacts: Contact[]): string {
  const label = contacts.find(({ uri }) => uri.toLowerCase() === address)?.name.trim() || address;
  return label.indexOf('@') > 0 ? userPart(label) : label;
}

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  heading: { flexGrow: 1, flexShrink: 1, fontSize: 15, lineHeight: 20 },
  hint: { fontSize: 13, lineHeight: 18, letterSpacing: 0 },
  add: { margin: 0 },
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: 48, paddingVertical: 4 },
  texts: { flex: 1, minWidth: 0 },
  name: { fontSize: 15, lineHeight: 20, writingDirection: 'auto' },
});

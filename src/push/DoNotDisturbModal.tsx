import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text, useTheme } from 'react-native-paper';
import type { Contact } from '../contacts/contact';
import type { ContactForm } from '../contacts/contactForm';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { Icon } from '../core/ui/Icon';
import type { IconName } from '../core/ui/icons';
import { useModalColors } from '../core/ui/paperTheme';
import { useWindowSize } from '../core/ui/screen';
import { phone } from '../platform/phone';
import { dndModeOf, tagsFor } from './dndMode';
import { actionLabels, type DndMode, type RowAction, type SystemRow } from './systemRows';
import { type SystemRows, useSystemRows } from './useSystemRows';

const choices: { value: DndMode; label: string; icon: IconName }[] = [
  { value: 'bypass', label: 'Bypass DND', icon: 'bell-ring-outline' },
  { value: 'default', label: 'Default', icon: 'bell-outline' },
  { value: 'mute', label: 'Mute', icon: 'bell-off-outline' },
];
const explanations: Record<DndMode, string> = {
  bypass: 'Rings even with the bell off.',
  default: 'Follows the bell: silenced while Do Not Disturb is on.',
  mute: 'Stays silent at all times, not just while Do Not Disturb is on.',
};

export interface DoNotDisturbProps {
  close(): void;
  uri: string;
  displayName: string;
  selectedContact: Contact;
  saveContactByUser(form: ContactForm, contact: Contact): Promise<unknown>;
  refreshAddressBook?(): Promise<void>;
}

/** Whether somebody may ring and write while the user wants silence, in the app and on the phone. */
export const DoNotDisturbModal = ({ show, ...dialog }: DoNotDisturbProps & { show: boolean }): ReactElement => (
  <DialogWindow visible={show} onBack={dialog.close} onBackdropPress={dialog.close}>
    <DoNotDisturb {...dialog} />
  </DialogWindow>
);

function DoNotDisturb(props: DoNotDisturbProps): ReactElement {
  const { close, selectedContact, uri } = props;
  const mode = dndModeOf(selectedContact);
  const system = useSystemRows(uri, mode);
  const { height } = useWindowSize();
  const { textSecondary } = useModalColors();
  const isAndroid = phone.device.os === 'android';
  const name = nameOf(props);

  const choose = (chosen: DndMode): void => {
    if (chosen !== mode) void changeMode(props, chosen, system.read);
  };
  return (
    <DialogCard
      title="Do Not Disturb"
      style={{ maxHeight: Math.floor(0.85 * height) }}
      buttons={<DialogButton label="Close" onPress={close} />}
    >
      <Text style={styles.name}>{name || uri}</Text>
      <View role="radiogroup" aria-label="Do Not Disturb for this contact" style={styles.modes}>
        {choices.map((choice) => (
          <ModeButton key={choice.value} {...choice} isOn={choice.value === mode} press={() => choose(choice.value)} />
        ))}
      </View>
      <Text role="status" style={[styles.text, { color: textSecondary }]}>
        {explanations[mode]}
      </Text>
      <View style={styles.system}>
        <Text role="heading" style={styles.heading}>
          {isAndroid ? 'Phone Do Not Disturb Mode' : 'iOS Focus'}
        </Text>
        <Text style={[styles.text, { color: textSecondary }]}>
          {isAndroid ? 'Android' : 'iOS'} bypass DND rules are governed by:
        </Text>
      </View>
      {system.rows.map((row) => (
        <Row key={row.label} {...row} act={(action) => system.change(() => act(action, props))} />
      ))}
      {isAndroid && system.hasStatus ? <ModesLink system={system} /> : null}
    </DialogCard>
  );
}

interface ModeButtonProps {
  label: string;
  icon: IconName;
  isOn: boolean;
  press(): void;
}

/** Three of them fit side by side on the narrowest phone. */
function ModeButton({ icon, isOn, label, press }: ModeButtonProps): ReactElement {
  const { colors } = useTheme();
  const { panel, textPrimary, textSecondary } = useModalColors();
  const color = isOn ? colors.onPrimary : textPrimary;
  return (
    <Pressable
      role="radio"
      aria-label={label}
      aria-checked={isOn}
      onPress={press}
      style={({ pressed }) => [
        styles.mode,
        isOn
          ? { backgroundColor: colors.primary, borderColor: colors.primary }
          : { backgroundColor: panel, borderColor: textSecondary },
        pressed && styles.pressed,
      ]}
    >
      <Icon name={icon} size={22} color={color} />
      <Text style={[styles.modeLabel, { color }]}>{label}</Text>
    </Pressable>
  );
}

const ModesLink = ({ system }: { system: SystemRows }): ReactElement => (
  <ActionLink
    label="Open Android Modes"
    press={() => system.change(async () => phone.modules.AndroidSettings?.openDndPeopleSettings())}
  />
);

const icons = { ok: 'check-circle-outline', warn: 'alert-circle-outline', info: 'information-outline' } as const;
const levels = { ok: 'Fine', warn: 'Needs attention', info: 'Note' };

function Row({ act, actions, label, level, text }: SystemRow & { act(action: RowAction): void }): ReactElement {
  const { isDark, textSecondary } = useModalColors();
  const colors = { ok: isDark ? '#81C784' : '#2E7D32', warn: isDark ? '#FFB74D' : '#B26A00', info: textSecondary };
  return (
    <View role="group" aria-label={label} style={styles.row}>
      <View role="img" aria-label={levels[level]} style={styles.icon}>
        <Icon name={icons[level]} size={20} color={colors[level]} />
      </View>
      <View style={styles.words}>
        <Text style={styles.label}>{label}</Text>
        <Text style={[styles.text, { color: textSecondary }]}>{text}</Text>
        {actions.map((action) => (
          <ActionLink key={action} label={actionLabels[action]} press={() => act(action)} />
        ))}
      </View>
    </View>
  );
}

const ActionLink = ({ label, press }: { label: string; press(): void }): ReactElement => (
  <DialogButton compact mode="text" label={label} style={styles.link} onPress={press} />
);

/** Empty when somebody is known by the address alone. */
function nameOf({ displayName, uri }: DoNotDisturbProps): string {
  const name = displayName.trim();
  return name.toLowerCase() === uri.trim().toLowerCase() ? '' : name;
}

async function changeMode(props: DoNotDisturbProps, mode: DndMode, read: () => void): Promise<void> {
  const { saveContactByUser, selectedContact: contact, uri } = props;
  try {
    const { email, name: displayName, organization } = contact;
    const form = { uri: contact.uri, displayName, organization, email, tags: tagsFor(mode, contact) };
    await saveContactByUser(form, contact);
  } catch (error) {
    console.warn('[dnd] the choice is not stored:', error);
  }
  const { AndroidSettings } = phone.modules;
  if (!AndroidSettings) return;
  try {
    console.log('[dnd]', await AndroidSettings.applyContactDndBypass(uri, nameOf(props) || uri, mode === 'bypass'));
  } catch (error) {
    console.warn('[dnd] the phone does not follow:', error);
  }
  read();
}

async function act(action: RowAction, props: DoNotDisturbProps): Promise<unknown> {
  const { AndroidSettings, APNSTokenModule } = phone.modules;
  const { uri } = props;
  switch (action) {
    case 'allow':
      return AndroidSettings?.applyContactDndBypass(uri, nameOf(props) || uri, true);
    case 'grant access':
      return AndroidSettings?.openDndAccessSettings();
    case 'open card':
      return AndroidSettings?.openContactCard(uri);
    case 'open contacts':
      return AndroidSettings?.openContacts();
    case 'open conversation':
      return AndroidSettings?.openConversationSettings(uri);
    case 'open notifications':
      return APNSTokenModule?.openNotificationSettings();
    case 'add contact':
      return addToContacts(props);
  }
}

async function addToContacts(props: DoNotDisturbProps): Promise<void> {
  const [givenName = '', ...others] = nameOf(props).split(/\s+/);
  const emailAddresses = [{ label: 'other', email: props.uri }];
  await phone.phoneBook.newContact({ givenName, familyName: others.join(' '), emailAddresses });
  await props.refreshAddressBook?.();
}

const styles = StyleSheet.create({
  name: { fontSize: 16, lineHeight: 22, fontWeight: '600', textAlign: 'center' },
  modes: { flexDirection: 'row', gap: 8 },
  mode: {
    flex: 1,
    minHeight: 60,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    paddingVertical: 6,
    borderWidth: 1,
    borderRadius: 10,
  },
  modeLabel: { fontSize: 13, lineHeight: 18, fontWeight: '600', letterSpacing: 0, textAlign: 'center' },
  pressed: { opacity: 0.7 },
  system: { marginTop: 8 },
  heading: { fontSize: 16, lineHeight: 22, fontWeight: '600' },
  text: { fontSize: 14, lineHeight: 20, letterSpacing: 0 },
  row: { flexDirection: 'row', gap: 10 },
  icon: { paddingTop: 1 },
  words: { flex: 1 },
  label: { fontSize: 14, lineHeight: 20, fontWeight: '600' },
  link: { alignSelf: 'flex-start', marginLeft: -12 },
});

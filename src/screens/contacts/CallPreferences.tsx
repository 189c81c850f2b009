import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import type { LocalProperties } from '../../contacts/contact';
import { type Choice, Choices } from '../../core/ui/Choices';

/** How calls with one contact differ from the others. Null: not at all. */
export interface CallChoices {
  preferredVideoCodec: string | null;
  preferredAudioCodec: string | null;
  encryptionMode: string | null;
  enableAudioRecording: boolean | null;
}

export const storedChoices = (stored: LocalProperties = {}): CallChoices => ({
  preferredVideoCodec: stored.preferredVideoCodec || null,
  preferredAudioCodec: stored.preferredAudioCodec || null,
  encryptionMode: stored.encryptionMode || null,
  enableAudioRecording: stored.enableAudioRecording ?? null,
});

/** What holds for all calls of the account. */
export interface CallDefaults {
  preferredVideoCodec: string;
  preferredAudioCodec: string;
  encryptionMode: string;
  enableAudioRecording: boolean;
}

const named = (names: readonly string[]): Choice<string>[] => names.map((name) => ({ value: name, label: name }));
const videoCodecs = named(['VP9', 'VP8', 'H264']);
const audioCodecs = named(['opus', 'G722', 'PCMU', 'PCMA']);
const encryptionModes = [
  { value: 'zrtp_optional', label: 'Optional' },
  { value: 'zrtp_mandatory', label: 'Mandatory' },
];

export interface CallPreferencesProps {
  choices: CallChoices;
  defaults: CallDefaults;
  change(choices: CallChoices): void;
}

export function CallPreferences({ change, choices, defaults }: CallPreferencesProps): ReactElement {
  const set = (choice: Partial<CallChoices>): void => change({ ...choices, ...choice });
  const records = defaults.enableAudioRecording;
  return (
    <View style={styles.groups}>
      <Title>Video Calls</Title>
      <DefaultOr
        label="Preferred video codec for calls to this contact."
        others={videoCodecs}
        usual={defaults.preferredVideoCodec || 'VP9'}
        chosen={choices.preferredVideoCodec}
        choose={(preferredVideoCodec) => set({ preferredVideoCodec })}
      />
      <Title>Audio Calls</Title>
      <DefaultOr
        label="Preferred audio codec for calls to this contact."
        others={audioCodecs}
        usual={defaults.preferredAudioCodec || 'opus'}
        chosen={choices.preferredAudioCodec}
        choose={(preferredAudioCodec) => set({ preferredAudioCodec })}
      />
      <Choices
        label={
          records ? 'Skip recording for calls to this contact.' : 'Automatically record audio calls to this contact.'
        }
        choices={[
          { value: null, label: `Default (${records ? 'On' : 'Off'})` },
          { value: !records, label: `Recording ${records ? 'Off' : 'On'}` },
        ]}
        chosen={choices.enableAudioRecording}
        choose={(enableAudioRecording) => set({ enableAudioRecording })}
      />
      <Title>zRTP Encryption</Title>
      <DefaultOr
        label="Used for both audio and video calls to this contact."
        others={encryptionModes}
        usual={defaults.encryptionMode || 'zrtp_optional'}
        chosen={choices.encryptionMode}
        choose={(encryptionMode) => set({ encryptionMode })}
      />
    </View>
  );
}

interface DefaultOrProps {
  label: string;
  others: readonly Choice<string>[];
  /** What the account does; to choose the same is no choice. */
  usual: string;
  chosen: string | null;
  choose(value: string | null): void;
}

function DefaultOr({ choose, chosen, label, others, usual }: DefaultOrProps): ReactElement {
  const usualLabel = others.find(({ value }) => value === usual)?.label ?? usual;
  return (
    <Choices
      label={label}
      choices={[{ value: null, label: `Default (${usualLabel})` }, ...others.filter(({ value }) => value !== usual)]}
      chosen={chosen === usual ? null : chosen}
      choose={choose}
    />
  );
}

const Title = ({ children }: { children: string }): ReactElement => (
  <Text role="heading" style={styles.title}>
    {children}
  </Text>
);

const styles = StyleSheet.create({
  groups: { gap: 10 },
  title: { fontSize: 16, lineHeight: 22, fontWeight: '600', marginTop: 6 },
});

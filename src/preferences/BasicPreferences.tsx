import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Choices } from '../core/ui/Choices';
import { darkMode, NIGHT_BUBBLE_COLORS } from '../core/ui/darkMode';
import { Icon } from '../core/ui/Icon';
import { Pill } from '../core/ui/Pill';
import { themeModes } from './preferenceRules';
import type { PreferencesProps } from './preferencesProps';
import { Explanation, Heading, Section } from './Section';

/** What most people look for. */
export function BasicPreferences(props: PreferencesProps): ReactElement {
  const { autoDownloadOnMobile, autoDownloadOnWifi, chatSounds, proximity } = props;
  return (
    <>
      <Section title="Theme">
        <Choices
          isLabelHidden
          label="Theme"
          choices={themeModes}
          chosen={darkMode.getMode()}
          choose={props.setThemeMode}
        />
        <BubbleColors chosen={props.bubbleColor} choose={props.setBubbleColor} />
      </Section>
      <Section title="Proximity">
        <Explanation>Automatic toggle speakerphone.</Explanation>
        <Pill
          label={proximity ? 'Proximity On' : 'Proximity Off'}
          icon={proximity ? 'ear-hearing-off' : 'ear-hearing'}
          isOn={proximity}
          onPress={props.toggleProximity}
        />
      </Section>
      <Section title="Chat">
        <Explanation>Notification sound when my message was read.</Explanation>
        <Pill
          label={chatSounds ? 'Sounds On' : 'Sounds Off'}
          icon={chatSounds ? 'volume-high' : 'volume-off'}
          isOn={chatSounds}
          onPress={props.toggleChatSounds}
        />
      </Section>
      <Section title="Data Usage">
        <Explanation>Auto-download photos, voice messages and files.</Explanation>
        <View style={styles.row}>
          <Pill
            label="Wi-Fi"
            icon={autoDownloadOnWifi ? 'wifi' : 'wifi-off'}
            isOn={autoDownloadOnWifi}
            onPress={() => props.setAutoDownloadOnWifi(!autoDownloadOnWifi)}
          />
          <Pill
            label="Mobile"
            icon={autoDownloadOnMobile ? 'signal-cellular-3' : 'signal-cellular-outline'}
            isOn={autoDownloadOnMobile}
            onPress={() => props.setAutoDownloadOnMobile(!autoDownloadOnMobile)}
          />
        </View>
      </Section>
    </>
  );
}

const BubbleColors = ({ choose, chosen }: { chosen: string; choose(id: string): void }): ReactElement => (
  <>
    <Heading>Night bubble color</Heading>
    <Explanation>Background of received messages in the Night theme.</Explanation>
    <View role="radiogroup" aria-label="Night bubble color" style={styles.row}>
      {NIGHT_BUBBLE_COLORS.map(({ color, id, label }) => (
        <Pressable
          key={id}
          role="radio"
          aria-label={`${label} bubble color`}
          aria-checked={id === chosen}
          onPress={() => choose(id)}
          style={({ pressed }) => [styles.swatch, { backgroundColor: color }, pressed && styles.pressed]}
        >
          {id === chosen ? <Icon name="check" size={20} color="white" /> : null}
        </Pressable>
      ))}
    </View>
  </>
);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  swatch: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.7 },
});

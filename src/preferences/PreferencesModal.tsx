import { type ReactElement, useState } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import { Text, useTheme } from 'react-native-paper';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { Icon } from '../core/ui/Icon';
import { useModalColors } from '../core/ui/paperTheme';
import { Pill } from '../core/ui/Pill';
import { BasicPreferences } from './BasicPreferences';
import { CallPreferences } from './CallPreferences';
import { ConsentSummary } from './ConsentSummary';
import { LocationPreferences } from './LocationPreferences';
import type { PreferencesProps } from './preferencesProps';
import { Explanation, Section } from './Section';

export interface PreferencesModalProps extends PreferencesProps {
  show: boolean;
  close(): void;
}

/** The preferences of the signed-in account. Every control acts at once. */
export function PreferencesModal({ close, show, ...preferences }: PreferencesModalProps): ReactElement {
  const [isAdvancedOpen, openAdvanced] = useState(false);
  // A dialog keeps the colours that it opened with, but here they are chosen.
  const { dark } = useTheme();
  return (
    <DialogWindow visible={show} onBack={close} onBackdropPress={close} backdropLabel="Close preferences">
      <DialogCard key={String(dark)} title="Preferences" buttons={<DialogButton label="Close" onPress={close} />}>
        <BasicPreferences {...preferences} />
        <AdvancedHeading isOpen={isAdvancedOpen} onPress={() => openAdvanced(!isAdvancedOpen)} />
        {isAdvancedOpen ? <AdvancedPreferences {...preferences} /> : null}
      </DialogCard>
    </DialogWindow>
  );
}

function AdvancedHeading({ isOpen, onPress }: { isOpen: boolean; onPress(): void }): ReactElement {
  const { textPrimary } = useModalColors();
  return (
    <Pressable
      role="button"
      aria-label={isOpen ? 'Collapse advanced settings' : 'Expand advanced settings'}
      aria-expanded={isOpen}
      onPress={onPress}
      style={({ pressed }) => [styles.advanced, pressed && styles.pressed]}
    >
      <Icon name={isOpen ? 'menu-down' : 'menu-right'} size={32} color={textPrimary} />
      <Text style={styles.advancedText}>Advanced</Text>
    </Pressable>
  );
}

function AdvancedPreferences(preferences: PreferencesProps): ReactElement {
  const { devMode, toggleDevMode } = preferences;
  return (
    <>
      <CallPreferences {...preferences} />
      <LocationPreferences {...preferences} />
      <ConsentSummary />
      <Section title="Developer">
        <Explanation>
          Diagnostic tools for troubleshooting. Leave this off unless you were asked to turn it on.
        </Explanation>
        <Pill
          label={devMode ? 'Developer mode On' : 'Developer mode Off'}
          icon={devMode ? 'wrench' : 'wrench-outline'}
          isOn={devMode}
          onPress={toggleDevMode}
        />
      </Section>
    </>
  );
}

const styles = StyleSheet.create({
  advanced: { flexDirection: 'row', alignItems: 'center', minHeight: 44, marginLeft: -8 },
  advancedText: { fontSize: 16, lineHeight: 22, fontWeight: '600' },
  pressed: { opacity: 0.6 },
});

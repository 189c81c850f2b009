import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { locationDisclaimer } from '../core/ui/disclaimers';
import { useModalColors } from '../core/ui/paperTheme';
import { Pill } from '../core/ui/Pill';
import { TextLink } from '../core/ui/TextLink';
import { LocationPrivacyDisclosureModal } from '../location/LocationPrivacyDisclosureModal';
import { PrivacyRadiusSlider } from '../location/PrivacyRadiusSlider';
import { proximities, shownOr, updateIntervals } from './preferenceRules';
import type { PreferencesProps } from './preferencesProps';
import { Explanation, Section } from './Section';
import { ThreeStopSlider } from './ThreeStopSlider';
import { useConsent } from './useConsent';

export function LocationPreferences(props: PreferencesProps): ReactElement {
  const { locationSimulatorEnabled: isSimulating } = props;
  const { surface, textPrimary } = useModalColors();
  const colors = { textColor: textPrimary, markerFillColor: surface };
  return (
    <Section title="Location">
      <ThreeStopSlider
        title="Update interval (faster ↔ slower)"
        stops={updateIntervals}
        value={shownOr(updateIntervals, props.locationTickIntervalSec, 60)}
        onChange={props.setLocationTickIntervalSec}
        {...colors}
      />
      <ThreeStopSlider
        title="Meet-up proximity (tight ↔ relaxed)"
        stops={proximities}
        value={shownOr(proximities, props.locationProximityMeters, 20)}
        onChange={props.setLocationProximityMeters}
        {...colors}
      />
      <PrivacyRadiusSlider
        title="Default privacy radius for meet-ups"
        value={props.locationPrivacyRadiusMeters}
        onChange={props.setLocationPrivacyRadiusMeters}
        {...colors}
      />
      <Explanation>Location simulator (debug).</Explanation>
      <Pill
        label={isSimulating ? 'Simulator On' : 'Simulator Off'}
        icon={isSimulating ? 'map-marker-path' : 'map-marker-off'}
        isOn={isSimulating}
        onPress={() => props.setLocationSimulatorEnabled(!isSimulating)}
      />
      <Policy onOptOut={props.locationPolicyDeclined} />
    </Section>
  );
}

function Policy({ onOptOut }: { onOptOut(): void }): ReactElement {
  const consent = useConsent(locationDisclaimer);
  const [isShown, show] = useState(false);
  const after = (answer: () => void) => () => {
    answer();
    show(false);
  };
  return (
    <>
      <View style={styles.link}>
        <TextLink label="View location privacy policy" onPress={() => show(true)}>
          View privacy policy
        </TextLink>
      </View>
      <LocationPrivacyDisclosureModal
        show={isShown}
        showOptOut={consent.isGiven}
        onCancel={() => show(false)}
        onContinue={after(consent.give)}
        onOptOut={after(() => {
          consent.withdraw();
          onOptOut();
        })}
      />
    </>
  );
}

const styles = StyleSheet.create({ link: { alignSelf: 'flex-start' } });

import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { CallRecordingDisclosureModal } from '../calls/history/CallRecordingDisclosureModal';
import { conferenceRecordingDisclaimer } from '../core/ui/disclaimers';
import { TextLink } from '../core/ui/TextLink';
import { Explanation } from './Section';
import { useConsent } from './useConsent';

/** Whoever has agreed to record conferences can take that back. */
export function ConferenceRecordingPreference(): ReactElement {
  const consent = useConsent(conferenceRecordingDisclaimer);
  const [isShown, show] = useState(false);
  const close = (decide?: () => void) => () => {
    decide?.();
    show(false);
  };
  return (
    <>
      <Explanation>Conference recording.</Explanation>
      <View style={styles.link}>
        <TextLink label="View conference recording disclaimer" onPress={() => show(true)}>
          View disclaimer
        </TextLink>
      </View>
      <CallRecordingDisclosureModal
        kind="conference"
        show={isShown}
        showOptOut={consent.isGiven}
        onCancel={close()}
        onContinue={close(consent.give)}
        onOptOut={close(consent.withdraw)}
      />
    </>
  );
}

const styles = StyleSheet.create({ link: { alignSelf: 'flex-start' } });

import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { CallRecordingDisclosureModal } from '../calls/history/CallRecordingDisclosureModal';
import { callRecordingDisclaimer } from '../core/ui/disclaimers';
import { Pill } from '../core/ui/Pill';
import { TextLink } from '../core/ui/TextLink';
import type { PreferencesProps } from './preferencesProps';
import { Explanation } from './Section';
import { useConsent } from './useConsent';

/** Recording calls by itself: turned on only by who has agreed to what that means. */
export function RecordingPreference({
  enableAudioRecording,
  setEnableAudioRecording,
}: Pick<PreferencesProps, 'enableAudioRecording' | 'setEnableAudioRecording'>): ReactElement {
  const consent = useConsent(callRecordingDisclaimer);
  const [disclosure, show] = useState<'hidden' | 'consent' | 'viewer'>('hidden');

  function handleToggleAutoRecord(): void {
    if (enableAudioRecording || consent.isGiven) setEnableAudioRecording(!enableAudioRecording);
    else show('consent');
  }
  return (
    <>
      <Explanation>Automatic call recording.</Explanation>
      <View style={styles.row}>
        <Pill
          label={enableAudioRecording ? 'Recording On' : 'Recording Off'}
          icon={enableAudioRecording ? 'record-rec' : 'record'}
          isOn={enableAudioRecording}
          onPress={handleToggleAutoRecord}
        />
        <TextLink label="View call recording disclaimer" onPress={() => show('viewer')}>
          View disclaimer
        </TextLink>
      </View>
      <CallRecordingDisclosureModal
        show={disclosure !== 'hidden'}
        showOptOut={disclosure === 'viewer' && consent.isGiven}
        onCancel={() => show('hidden')}
        onContinue={() => {
          consent.give();
          if (disclosure === 'consent') setEnableAudioRecording(true);
          show('hidden');
        }}
        onOptOut={() => {
          consent.withdraw();
          setEnableAudioRecording(false);
          show('hidden');
        }}
      />
    </>
  );
}

const styles = StyleSheet.create({ row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 14 } });

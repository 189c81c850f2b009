import { type ReactElement, useState } from 'react';
import { Choices } from '../core/ui/Choices';
import { Field } from '../core/ui/Field';
import { ConferenceRecordingPreference } from './ConferenceRecordingPreference';
import {
  audioCodecs,
  digitsOnly,
  dtmfModes,
  encryptionLimits,
  isZrtpOn,
  offeredVideoCodecs,
  shownOr,
  shownVideoCodec,
  shownVideoProfile,
  videoProfileHints,
  videoProfiles,
  zrtpTurnedOn,
} from './preferenceRules';
import type { PreferencesProps } from './preferencesProps';
import { RecordingPreference } from './RecordingPreference';
import { Explanation, Section } from './Section';

/** How calls look, sound and are protected. */
export function CallPreferences(props: PreferencesProps): ReactElement {
  const { encryptionMode, preferredVideoCodec } = props;
  const profile = shownVideoProfile(props.videoProfile);
  return (
    <>
      <Section title="Video Calls">
        <Choices
          label="Preferred video codec for outgoing calls."
          choices={offeredVideoCodecs(encryptionMode)}
          chosen={shownVideoCodec(preferredVideoCodec, encryptionMode)}
          choose={props.setPreferredVideoCodec}
        />
        {isZrtpOn(encryptionMode) ? (
          <Explanation>
            H.264 isn't available while zRTP is enabled (no end-to-end encryption). Choose VP9 or VP8.
          </Explanation>
        ) : null}
        <Choices label="Video profile." choices={videoProfiles} chosen={profile} choose={props.setVideoProfile} />
        <Explanation>{videoProfileHints[profile]}</Explanation>
      </Section>
      <Section title="Audio Calls">
        <Choices
          label="Preferred audio codec for outgoing calls."
          choices={audioCodecs}
          chosen={props.preferredAudioCodec}
          choose={props.setPreferredAudioCodec}
        />
        <Choices
          label="How dialpad digits are transmitted during a call."
          choices={dtmfModes}
          chosen={props.dtmfMode}
          choose={props.setDtmfMode}
        />
        <LeadingZero {...props} />
        <RecordingPreference {...props} />
        <ConferenceRecordingPreference />
      </Section>
      <Section title="File Encryption">
        <Choices
          label="Encrypt attachments up to this size before sending."
          choices={encryptionLimits}
          chosen={shownOr(encryptionLimits, props.maxEncryptFileSize, 20_000_000)}
          choose={props.setMaxEncryptFileSize}
        />
      </Section>
      <ZrtpSection {...props} />
    </>
  );
}

function LeadingZero({
  setTelReplaceLeadingZero,
  telReplaceLeadingZero,
}: Pick<PreferencesProps, 'setTelReplaceLeadingZero' | 'telReplaceLeadingZero'>): ReactElement {
  // What is stored comes back later than the next key is pressed.
  const [text, setText] = useState(telReplaceLeadingZero);
  return (
    <>
      <Explanation>Phone numbers: replace a leading 0 when dialing (e.g. 0031 dials 06… as 00316…).</Explanation>
      <Field
        label="Replace 0 with"
        placeholder="0031"
        value={text}
        onChangeText={(typed) => {
          const digits = digitsOnly(typed.replace('+', '00')); // without it, "+31" would dial somebody else
          setText(digits);
          setTelReplaceLeadingZero(digits);
        }}
        inputMode="numeric"
        maxLength={8}
      />
    </>
  );
}

const onOrOff = (on: string, off: string): { value: boolean; label: string }[] => [
  { value: true, label: on },
  { value: false, label: off },
];
const enabling = onOrOff('Enabled', 'Disabled');
const demanding = onOrOff('On', 'Off');

function ZrtpSection({
  encryptionMode,
  setEncryptionMode,
}: Pick<PreferencesProps, 'encryptionMode' | 'setEncryptionMode'>): ReactElement {
  const isOn = isZrtpOn(encryptionMode);
  return (
    <Section title="zRTP Encryption">
      <Choices
        label="Used for both audio and video calls."
        choices={enabling}
        chosen={isOn}
        choose={(on) => setEncryptionMode(on ? zrtpTurnedOn(encryptionMode) : 'sdes')}
      />
      {isOn ? (
        <Choices
          label="Mandatory: warn and prompt if zRTP cannot be negotiated."
          choices={demanding}
          chosen={encryptionMode === 'zrtp_mandatory'}
          choose={(on) => setEncryptionMode(on ? 'zrtp_mandatory' : 'zrtp_optional')}
        />
      ) : null}
      <Explanation>Calls are always encrypted between the device and the relay (DTLS-SRTP).</Explanation>
    </Section>
  );
}

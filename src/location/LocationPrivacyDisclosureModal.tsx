import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from '../core/ui/Dialog';
import { DialogButton } from '../core/ui/DialogButton';
import { TextLink } from '../core/ui/TextLink';
import { phone } from '../platform/phone';

const policy = [
  'Tesmo reads the precise GPS position of this device only when you tap "Share location" or accept a "Meet me" request from a contact, and at no other time.',
  'Your position goes only to the contact that you chose for that share, encrypted end to end between your two devices. The server keeps the encrypted message in your account journal, so that the recipient receives it after a reconnect. It cannot decrypt it, and purges it once the expiration date of the share is reached or you delete the message.',
  'While a sharing session is active, Tesmo goes on updating the chosen contact in the background, so that you can use other apps meanwhile. Sharing stops when the session ends, or when you tap the location icon to stop it.',
  'On this device, location data is removed when a "Meet me" session ends, and kept at most 30 days for timed shares. On the server, the encrypted journal entry is purged when the expiration date of the share is reached, is never held past it, and is never there in a readable form. A share without an expiration date expires after 30 days.',
];
const before =
  'Tapping "I agree" will ask Android for permission to access your device location. Full details are in Tesmo\'s Privacy Policy.';
const after =
  'You have already agreed. Tap Opt out below to withdraw your consent; the policy will reappear before your next share.';

export interface LocationPrivacyDisclosureModalProps {
  show: boolean;
  /** The user has agreed, and may take that back. */
  showOptOut?: boolean;
  onContinue(): void;
  onCancel(): void;
  onOptOut?(): void;
}

/** Says what becomes of the user's place. It stores nothing: whoever shows it keeps the answer. */
export const LocationPrivacyDisclosureModal = ({
  show,
  showOptOut = false,
  ...answers
}: LocationPrivacyDisclosureModalProps): ReactElement => (
  <Dialog
    visible={show}
    title="Location privacy policy"
    onBack={answers.onCancel}
    buttons={showOptOut ? <OptOutButtons {...answers} /> : <ConsentButtons {...answers} />}
  >
    {policy.map((paragraph) => (
      <Text key={paragraph} style={styles.text}>
        {paragraph}
      </Text>
    ))}
    <Text style={styles.small}>{showOptOut ? after : before}</Text>
    <TextLink label="Open Tesmo server privacy policy in browser" onPress={() => void openPolicy()}>
      Server privacy policy
    </TextLink>
  </Dialog>
);

type Answers = Pick<LocationPrivacyDisclosureModalProps, 'onCancel' | 'onContinue' | 'onOptOut'>;

const ConsentButtons = ({ onCancel, onContinue }: Answers): ReactElement => (
  <>
    <DialogButton mode="outlined" label="Not now" accessibilityLabel="Decline location sharing" onPress={onCancel} />
    <DialogButton
      icon="map-marker"
      label="I agree"
      accessibilityLabel="I agree and grant location permission"
      onPress={onContinue}
    />
  </>
);

const OptOutButtons = ({ onCancel, onOptOut }: Answers): ReactElement => (
  <>
    <DialogButton mode="outlined" label="Close" accessibilityLabel="Close privacy policy" onPress={onCancel} />
    <DialogButton
      icon="shield-off-outline"
      label="Opt out"
      accessibilityLabel="Opt out — clear location sharing agreement"
      onPress={() => onOptOut?.()}
    />
  </>
);

const openPolicy = (): Promise<void> =>
  phone.app.open(`${phone.deployment.serviceSite}/privacy.html`).catch(() => undefined);

const styles = StyleSheet.create({
  text: { fontSize: 14, lineHeight: 20 },
  small: { fontSize: 12, lineHeight: 17, opacity: 0.75 },
});

import { type ReactElement, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { useModalColors } from '../../core/ui/paperTheme';
import { PrivacyRadiusSlider } from '../../location/PrivacyRadiusSlider';
import type { MeetingRequestDialog } from '../../location/state';
import { DestinationMap } from './DestinationMap';
import { DisclaimerBox } from './DisclaimerBox';
import { initialOf, placeLine } from './mapTexts';
import { meetingDisclaimer } from './shareTexts';

export interface MeetingRequestForm extends Omit<MeetingRequestDialog, 'show' | 'requestId'> {
  /** The contact's name, where it has one. */
  fromName: string | null;
  myDisplayName: string;
  defaultPrivacyRadiusMeters: number;
  close(): void;
  onAccept(answer: { excludeOriginRadiusMeters: number }): void;
  onDecline(): void;
  onSuppressDisclaimer(): void;
  onPersistPrivacyRadius(meters: number): void;
}

const MAP_HEIGHT = 200;

/** Somebody asks to meet. Whoever closes it has declined. */
export function MeetingRequestModal({ show, ...form }: MeetingRequestForm & { show: boolean }): ReactElement {
  const decline = (): void => {
    form.onDecline();
    form.close();
  };
  return (
    <DialogWindow visible={show} onBack={decline} onBackdropPress={decline} backdropLabel="Decline">
      <MeetingRequest {...form} decline={decline} />
    </DialogWindow>
  );
}

function MeetingRequest(form: MeetingRequestForm & { decline(): void }): ReactElement {
  const { destination, userLocation } = form;
  const [radius, setRadius] = useState(form.defaultPrivacyRadiusMeters);
  const [isLast, setLast] = useState(true);
  const { danger, surface, textPrimary } = useModalColors();
  const shown = destination ?? userLocation;
  const accept = (): void => {
    if (isLast) form.onSuppressDisclaimer();
    form.onPersistPrivacyRadius(radius);
    form.onAccept({ excludeOriginRadiusMeters: radius });
    form.close();
  };
  return (
    <DialogCard
      title="Meet-up request"
      buttons={
        <>
          <DialogButton
            mode="outlined"
            label="Decline"
            accessibilityLabel="Decline meeting request"
            destructive
            style={{ borderColor: danger }}
            onPress={form.decline}
          />
          <DialogButton
            label="Accept"
            accessibilityLabel="Accept location sharing request"
            icon="map-marker"
            onPress={accept}
          />
        </>
      }
    >
      <Text style={styles.body}>
        {`Would you like to share location with ${form.fromName || form.fromUri || 'your contact'} until you meet?`}
      </Text>
      {shown ? (
        <DestinationMap
          destination={destination}
          userLocation={userLocation}
          radius={radius}
          initials={initialOf(form.myDisplayName)}
          height={MAP_HEIGHT}
          caption={placeLine(shown)}
        />
      ) : null}
      <PrivacyRadiusSlider
        title="Hide my starting location until I move:"
        value={radius}
        onChange={setRadius}
        textColor={textPrimary}
        markerFillColor={surface}
      />
      {form.disclaimerSuppressed ? null : (
        <DisclaimerBox text={meetingDisclaimer(form.expiresAt)} isLast={isLast} change={setLast} />
      )}
      {form.policyAcknowledged ? null : (
        <Text style={styles.policy}>
          {
            "When you tap Accept, you will be asked to review and agree to Tesmo's location privacy policy before any data is sent."
          }
        </Text>
      )}
    </DialogCard>
  );
}

const styles = StyleSheet.create({
  body: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  policy: { fontSize: 12, lineHeight: 17, fontStyle: 'italic' },
});

import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import type { LocationRequestDialog } from '../../location/state';
import { RadioRow } from './RadioRow';
import { isForegroundOnly, SHARE_INTERVALS, type ShareInterval } from './shareChoice';
import { answerDisclaimer } from './shareTexts';

export interface LocationRequestForm
  extends Pick<
    LocationRequestDialog,
    'fromUri' | 'requestId' | 'policyAcknowledged' | 'permissionLevel' | 'plainShareLive'
  > {
  /** The contact's name, where it has one. */
  fromName: string | null;
  close(): void;
  onAccept(answer: { durationMs: number; periodLabel: string; kind: ShareInterval['kind'] }): void;
  onDecline(): void;
}

const choices = SHARE_INTERVALS.filter(({ label }) => ['Once', '2 hours', '8 hours'].includes(label));
const [once] = choices as [ShareInterval];

/** Somebody asks where the user is. Whoever closes it has declined. */
export function LocationRequestModal({ show, ...form }: LocationRequestForm & { show: boolean }): ReactElement {
  const decline = (): void => {
    form.onDecline();
    form.close();
  };
  return (
    <DialogWindow visible={show} onBack={decline} onBackdropPress={decline} backdropLabel="Decline">
      {/* Each request is a question of its own. */}
      <LocationRequest key={form.requestId} {...form} decline={decline} />
    </DialogWindow>
  );
}

function LocationRequest(form: LocationRequestForm & { decline(): void }): ReactElement {
  const [chosen, choose] = useState(once);
  const areBlocked = isForegroundOnly(form.permissionLevel) || form.plainShareLive;
  const answer = areBlocked ? once : chosen;
  const name = form.fromName || form.fromUri || 'your contact';
  const note = noteOf(form, name);
  const accept = (): void => {
    const { kind, periodLabel, value: durationMs } = answer;
    form.onAccept({ durationMs, periodLabel, kind });
    form.close();
  };
  return (
    <DialogCard
      title="Location request"
      buttons={
        <>
          <DialogButton
            mode="outlined"
            label="Decline"
            accessibilityLabel="Decline location request"
            onPress={form.decline}
          />
          <DialogButton
            icon="map-marker"
            label={answer === once ? 'Share once' : `Share for ${answer.periodLabel}`}
            accessibilityLabel={
              answer === once ? 'Send my current location once' : `Share my location for ${answer.periodLabel}`
            }
            onPress={accept}
          />
        </>
      }
    >
      <Text style={styles.body}>{`${name} is requesting your current location.`}</Text>
      <View role="radiogroup" aria-label="How long">
        {choices.map((choice) => (
          <RadioRow
            key={choice.label}
            label={choice.label}
            isOn={choice === answer}
            disabled={areBlocked && choice !== once}
            onPress={() => choose(choice)}
          />
        ))}
      </View>
      <Text style={styles.small}>{answerDisclaimer(answer, name)}</Text>
      {note ? <Text style={styles.note}>{note}</Text> : null}
      {form.policyAcknowledged ? null : (
        <Text style={styles.note}>
          {
            'When you tap "Share", you will be asked to review and agree to Tesmo\'s location privacy policy before any data is sent.'
          }
        </Text>
      )}
    </DialogCard>
  );
}

/** Why there is only one choice. */
function noteOf({ permissionLevel, plainShareLive }: LocationRequestForm, name: string): string | null {
  if (plainShareLive)
    return `You are already sharing your location with ${name}, so no new period can be started. A single location can still be sent, or stop the running share first to pick a new period.`;
  return isForegroundOnly(permissionLevel)
    ? 'Only a single location can be shared: this device is set to allow location access "While Using" the app. Allow location "Always" in Settings to share for a period of time.'
    : null;
}

const styles = StyleSheet.create({
  body: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  small: { fontSize: 12, lineHeight: 17 },
  note: { fontSize: 12, lineHeight: 17, fontStyle: 'italic' },
});

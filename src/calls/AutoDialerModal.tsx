import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import type { Contact } from '../contacts/contact';
import { Choices } from '../core/ui/Choices';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { Field } from '../core/ui/Field';
import { useModalColors } from '../core/ui/paperTheme';
import { PlatformToggle } from '../core/ui/PlatformToggle';
import type { AutodialerPlan } from './Autodialer';

export const AUTODIALER_DEFAULT_REDIAL_S = 10;
export const AUTODIALER_DEFAULT_HANGUP_S = 0;

const redialPresets = [5, 10, 30, 60];
const hangupPresets = [0, 10, 20, 60];
const inSeconds = (seconds: number): { value: number; label: string } => ({
  value: seconds,
  label: seconds === 0 ? 'Never' : `${seconds}s`,
});

/** As the autodialer was set last. */
export type LastPlan = { [Setting in keyof AutodialerPlan]?: AutodialerPlan[Setting] | null };

export interface AutoDialerFormProps {
  last: LastPlan;
  close(): void;
  contact: Contact | null;
  startAutoDialer(contact: Contact, plan: AutodialerPlan): void;
}

/** Sets how somebody is called again and again. */
export const AutoDialerModal = ({ show, ...form }: AutoDialerFormProps & { show: boolean }): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    <AutoDialerForm {...form} />
  </DialogWindow>
);

function AutoDialerForm({ close, contact, last, startAutoDialer }: AutoDialerFormProps): ReactElement {
  const [redial, setRedial] = useState(String(last.redialSeconds || AUTODIALER_DEFAULT_REDIAL_S));
  const [hangup, setHangup] = useState(String(last.hangupSeconds ?? AUTODIALER_DEFAULT_HANGUP_S));
  const [audio, setAudio] = useState(last.audio !== false);
  const [video, setVideo] = useState(last.video !== false);
  const { danger, textSecondary } = useModalColors();
  const plan = { redialSeconds: Number.parseInt(redial), hangupSeconds: Number.parseInt(hangup), audio, video };
  const mistake = mistakeIn(plan);

  const start = (): void => {
    if (contact) startAutoDialer(contact, plan);
    close();
  };
  return (
    <DialogCard
      title="Auto-dialer"
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" onPress={close} />
          <DialogButton
            icon="reload"
            label="Start"
            accessibilityLabel="Start auto-dialer"
            disabled={mistake !== null}
            onPress={start}
          />
        </>
      }
    >
      <Heading>Media</Heading>
      <View>
        <PlatformToggle label="Audio" value={audio} onValueChange={setAudio} />
        <PlatformToggle label="Video" value={video} onValueChange={setVideo} />
      </View>
      <Heading>Auto redial timer</Heading>
      <Seconds label="Redial after (seconds)" presets={redialPresets} value={redial} change={setRedial} />
      <Heading>Auto hangup timer</Heading>
      <Seconds label="Hang up after (seconds, 0 = never)" presets={hangupPresets} value={hangup} change={setHangup} />
      <Text role="status" style={[styles.advice, { color: mistake ? danger : textSecondary }]}>
        {mistake ?? describe(plan)}
      </Text>
    </DialogCard>
  );
}

interface SecondsProps {
  label: string;
  presets: number[];
  value: string;
  change(value: string): void;
}

const Seconds = ({ change, label, presets, value }: SecondsProps): ReactElement => (
  <>
    <Choices
      label={label}
      isLabelHidden
      choices={presets.map(inSeconds)}
      chosen={value === '' ? null : Number(value)}
      choose={(seconds) => change(String(seconds))}
    />
    <Field
      label={label}
      value={value}
      inputMode="numeric"
      maxLength={4}
      onChangeText={(typed) => change(typed.replace(/\D/g, ''))}
    />
  </>
);

const Heading = ({ children }: { children: string }): ReactElement => (
  <Text role="heading" style={styles.heading}>
    {children}
  </Text>
);

function mistakeIn({ audio, hangupSeconds, redialSeconds, video }: AutodialerPlan): string | null {
  if (!audio && !video) return 'Select at least one of Audio or Video.';
  return redialSeconds > 0 && hangupSeconds >= 0 ? null : 'Redial must be greater than 0. Hang up may be 0 (never).';
}

function describe({ audio, hangupSeconds, redialSeconds, video }: AutodialerPlan): string {
  const media = !video ? 'audio' : audio ? 'video' : 'video-only';
  const end =
    hangupSeconds === 0
      ? 'that stay connected until the other side hangs up,'
      : `hangs up ${hangupSeconds}s after each connects,`;
  return `Places ${media} calls${hangupSeconds === 0 ? '' : ','} ${end} then redials after ${redialSeconds}s.`;
}

const styles = StyleSheet.create({
  heading: { marginTop: 4, fontSize: 16, lineHeight: 22, fontWeight: '600' },
  advice: { fontSize: 13, lineHeight: 18, letterSpacing: 0 },
});

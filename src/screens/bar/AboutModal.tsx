import { type ReactElement, useRef } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from '../../core/ui/Dialog';
import { DialogButton } from '../../core/ui/DialogButton';
import { modalContentStyles } from '../../core/ui/modalStyles';
import { useModalColors } from '../../core/ui/paperTheme';
import { useBelongings } from '../../core/ui/screen';
import { TextLink } from '../../core/ui/TextLink';
import { TouchMargin } from '../../core/ui/TouchMargin';
import { phone } from '../../platform/phone';

const TAPS_TO_SWITCH = 5;
const PAUSE_MS = 2000;

export interface AboutModalProps {
  show: boolean;
  close(): void;
  currentVersion: string;
  devMode: boolean;
  toggleDevMode?: () => void;
  onDonate?: () => void;
}

export function AboutModal({ show, close, onDonate, ...version }: AboutModalProps): ReactElement {
  const { makerSite, storePages } = phone.deployment;
  const open = (address: string): void => void phone.app.open(address).catch(console.warn);
  return (
    <Dialog visible={show} title="Tesmo WebRTC" onBack={close} onBackdropPress={close}>
      <Text style={modalContentStyles.body}>
        Tesmo WebRTC brings rich, real-time voice, video, and messaging to mobile devices using SIP.{'  '}Fully open
        source and built on open standards, it provides end-to-end encryption for voice and video with ZRTP and for
        messaging with PGP.
      </Text>
      <Version {...version} />
      <View style={styles.buttons}>
        <DialogButton
          label="Update"
          icon="cloud-download"
          buttonColor="#2e7d32"
          textColor="#FFFFFF"
          onPress={() => open(storePages[phone.device.os])}
        />
        {onDonate ? <DialogButton label="Donate…" icon="hand-heart" onPress={onDonate} /> : null}
      </View>
      <Text style={[modalContentStyles.small, styles.centred]}>Free software, made by people who like to talk.</Text>
      <TextLink onPress={() => open(makerSite)}>Who makes it</TextLink>
    </Dialog>
  );
}

/** A few quick taps on it are for developers. */
function Version({
  currentVersion,
  devMode,
  toggleDevMode,
}: Pick<AboutModalProps, 'currentVersion' | 'devMode' | 'toggleDevMode'>): ReactElement {
  const { textPrimary } = useModalColors();
  const owned = useBelongings();
  const taps = useRef({ count: 0, forget: (): void => undefined });
  const tapped = (): void => {
    if (!toggleDevMode) return;
    const { current } = taps;
    current.forget();
    current.count += 1;
    if (current.count === TAPS_TO_SWITCH) {
      current.count = 0;
      toggleDevMode();
    }
    current.forget = owned.after(PAUSE_MS, () => {
      current.count = 0;
    });
  };
  const text = `Version ${currentVersion}${devMode ? ' (dev mode)' : ''}`;
  return (
    <Pressable aria-label={text} onPress={tapped}>
      <TouchMargin by={8} />
      <Text style={[styles.version, { color: textPrimary }, devMode && styles.developer]}>{text}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: 8 },
  centred: { textAlign: 'center' },
  version: { fontSize: 14, lineHeight: 20, textAlign: 'center' },
  developer: { color: '#d32f2f', fontWeight: '600' },
});

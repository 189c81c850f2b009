import { type ReactElement, useEffect, useEffectEvent } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { phone } from '../../platform/phone';
import { showThemedAlert } from './themedAlert';

export interface QRScannerProps {
  /** Hears of one code only, however long the scanner stays. */
  onRead(code: { data: string }): void;
  /** No code will come: the user closed the camera, or doesn't let the app use it. */
  onCancel?: () => void;
  showMarker?: boolean;
  containerStyle?: StyleProp<ViewStyle>;
}

/** The back camera, waiting for a QR code. Black without a camera or the permission to use it. */
export function QRScanner({ onRead, onCancel, showMarker = false, containerStyle }: QRScannerProps): ReactElement {
  const answer = useEffectEvent((code: { data: string } | null) => (code ? onRead(code) : onCancel?.()));

  useEffect(() => {
    const hidden = new AbortController();
    void scan(hidden.signal).then((code) => {
      if (!hidden.signal.aborted) answer(code);
    });
    return () => hidden.abort();
  }, []);

  return (
    <View style={[styles.container, containerStyle]}>
      {showMarker ? <View pointerEvents="none" style={styles.marker} /> : null}
    </View>
  );
}

/** Null without a camera to read with, or when the user closed it. */
async function scan(hidden: AbortSignal): Promise<{ data: string } | null> {
  if ((await phone.permissions.request('camera')) !== 'granted') {
    showThemedAlert('The camera is not allowed', 'Codes can be read once it is, in the settings of the phone.', [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Settings', onPress: () => void phone.permissions.openSettings() },
    ]);
    return null;
  }
  while (!hidden.aborted) {
    const code = await phone.qr.scan(hidden);
    if (code?.data !== '') return code;
  }
  return null;
}

const styles = StyleSheet.create({
  container: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: 'black' },
  marker: { width: 220, height: 220, borderWidth: 2, borderColor: 'rgba(255,255,255,0.9)', borderRadius: 12 },
});

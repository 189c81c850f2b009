import { type ReactElement, useEffect, useEffectEvent } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { phone } from '../../platform/phone';

export interface QRScannerProps {
  /** Hears of one code only, however long the scanner stays. */
  onRead(code: { data: string }): void;
  /** The user closed the camera. */
  onCancel?: () => void;
  showMarker?: boolean;
  containerStyle?: StyleProp<ViewStyle>;
}

/** The back camera, waiting for a QR code. Black without a camera or the permission to use it. */
export function QRScanner({ onRead, onCancel, showMarker = false, containerStyle }: QRScannerProps): ReactElement {
  const answer = useEffectEvent((code: { data: string } | null) => (code ? onRead(code) : onCancel?.()));

  useEffect(() => {
    let shown = true;
    void (async () => {
      if ((await phone.permissions.request('camera')) !== 'granted') return;
      let code: { data: string } | null = null;
      do {
        if (!shown) return;
        code = await phone.qr.scan();
      } while (code?.data === '');
      if (shown) answer(code);
    })();
    return () => {
      shown = false;
    };
  }, []);

  return (
    <View style={[styles.container, containerStyle]}>
      {showMarker ? <View pointerEvents="none" style={styles.marker} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  container: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: 'black' },
  marker: { width: 220, height: 220, borderWidth: 2, borderColor: 'rgba(255,255,255,0.9)', borderRadius: 12 },
});

import { StyleSheet } from 'react-native';

/** The layout of almost every dialog. */
export const modalStyles = StyleSheet.create({
  overlay: { flex: 1, justifyContent: 'center', padding: 16, backgroundColor: 'rgba(0,0,0,0.5)' },
  modalSurface: { borderRadius: 10, backgroundColor: 'white' },
  /** At night cards are lighter than what lies behind them. */
  nightSurface: { backgroundColor: '#2A2A2A', borderWidth: 1, borderColor: 'rgba(255,255,255,0.22)' },
  title: { fontSize: 24, lineHeight: 30, textAlign: 'center' },
  QRCodeScanner: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: 'black' },
});

/** Texts and controls inside dialogs. */
export const modalContentStyles = StyleSheet.create({
  body: { fontSize: 14, lineHeight: 20, textAlign: 'center' },
  small: { fontSize: 12, lineHeight: 16 },
  pincode: { fontSize: 36, lineHeight: 44, textAlign: 'center' },
});

/** Dialogs that ask the user to decide about deletions and requests. */
export const dialogBodyStyles = StyleSheet.create({
  title: { fontSize: 24, lineHeight: 30, textAlign: 'center' },
  body: { fontSize: 16, lineHeight: 22, textAlign: 'center', padding: 10 },
});

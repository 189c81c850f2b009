import { StyleSheet } from 'react-native';

/** The layout of almost every dialog. */
export const modalStyles = StyleSheet.create({
  overlay: { flex: 1, justifyContent: 'center', padding: 16, backgroundColor: 'rgba(0,0,0,0.5)' },
  modalSurface: { borderRadius: 10, backgroundColor: 'white' },
  /** At night cards are lighter than what lies behind them. */
  nightSurface: { backgroundColor: '#2A2A2A', borderWidth: 1, borderColor: 'rgba(255,255,255,0.22)' },
  modal: { borderRadius: 8, padding: 16, backgroundColor: 'white' },
  title: { fontSize: 24, lineHeight: 30, textAlign: 'center' },
  scrollContainer: { maxHeight: 200, zIndex: -1 },
  QRCodeScanner: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: 'black' },
});

/** Texts and controls inside dialogs. */
export const modalContentStyles = StyleSheet.create({
  title: { fontSize: 24, lineHeight: 30, textAlign: 'center' },
  subtitle: { fontSize: 18, lineHeight: 24, textAlign: 'center' },
  body: { fontSize: 14, lineHeight: 20, textAlign: 'center' },
  small: { fontSize: 12, lineHeight: 16 },
  link: { fontSize: 14, lineHeight: 20, textAlign: 'center', color: 'blue' },
  lock: { top: 2 },
  iconContainer: { flexDirection: 'row', justifyContent: 'center' },
  buttonRow: { flexDirection: 'row', justifyContent: 'center' },
  button: { borderRadius: 12, margin: 8 },
  checkBoxRow: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-start', columnGap: 12 },
  chipsContainer: { marginVertical: 8 },
  chip: { borderWidth: StyleSheet.hairlineWidth, backgroundColor: 'white' },
  chipTextStyle: { color: 'black' },
  pincode: { fontSize: 36, lineHeight: 44, textAlign: 'center' },
});

/** Dialogs that ask the user to decide about deletions and requests. */
export const dialogBodyStyles = StyleSheet.create({
  container: { padding: 10 },
  title: { fontSize: 24, lineHeight: 30, textAlign: 'center' },
  body: { fontSize: 16, lineHeight: 22, textAlign: 'center', padding: 10 },
  button: { margin: 10 },
  buttonRow: { flexDirection: 'row', justifyContent: 'center' },
  checkBoxRow: { flexDirection: 'row', justifyContent: 'flex-start', marginLeft: 20 },
  titleContainer: { flexDirection: 'row', alignItems: 'center' },
});

/** Frames the root screen. */
export const rootStyles = StyleSheet.create({
  root: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    height: '100%',
    flexDirection: 'column',
    alignItems: 'stretch',
  },
});

import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { DialogButton } from '../../../core/ui/DialogButton';
import { useWindowSize } from '../../../core/ui/screen';
import type { AudioCallView, Form } from './AudioCallView';
import { Peer, Status } from './Peer';
import { EncryptionPlace, GaugePlace, RecordingPlace, RemoteMeterPlace, StatisticsPlace } from './places';

/** Has room for the gauge or for the lock: the gauge's figures are in the menu too. */
const LOW_WINDOW = 720;

type Layout = (view: AudioCallView) => ReactElement;

/** What lies between the bar and the round buttons, for each way in which a phone is held. */
export const layouts: Record<Form, Layout> = {
  folded: (view) => (
    <Body top={72} bottom={92}>
      <Peer view={view} />
      <Status view={view} />
      <RemoteMeterPlace {...view} />
      {view.awaitingUserCallStart ? <StartNow view={view} /> : <EncryptionPlace {...view} />}
    </Body>
  ),
  flat: (view) => (
    <Body top={64} bottom={76} sideBySide>
      <Region>
        <Peer view={view} />
      </Region>
      <Region>
        <Status view={view} />
        <Middle view={view} />
      </Region>
      <RemoteMeterPlace {...view} />
    </Body>
  ),
  tablet: (view) => (
    <Body top={110} bottom={240}>
      <Peer view={view} />
      <Status view={view} />
      <StatisticsPlace {...view} />
      <EncryptionPlace {...view} />
      <View style={styles.floating}>
        <StartNow view={view} />
        <RecordingPlace {...view} />
      </View>
    </Body>
  ),
  upright: (view) => (
    <Body top={92} bottom={96}>
      <Peer view={view} />
      <Status view={view} />
      <Region>
        <Middle view={view} />
      </Region>
      <RemoteMeterPlace {...view} />
      <RecordingPlace {...view} />
    </Body>
  ),
};

/** Once the call is there, the lock takes the place of the button. */
function Middle({ view }: { view: AudioCallView }): ReactElement {
  const { height } = useWindowSize();
  const { isSealed, mediaStuck } = view.encryption;
  const hasLock = isSealed || mediaStuck;
  return (
    <>
      {hasLock && height < LOW_WINDOW ? null : <GaugePlace {...view} />}
      {hasLock ? <EncryptionPlace {...view} /> : <StartNow view={view} />}
    </>
  );
}

/** Keeps its place when it goes, so that nothing jumps when the call begins. */
const StartNow = ({ view: { awaitingUserCallStart, startNow } }: { view: AudioCallView }): ReactElement => (
  <View style={styles.start}>
    {awaitingUserCallStart ? <DialogButton label="Start now" onPress={startNow} /> : null}
  </View>
);

interface BodyProps {
  /** Kept free for the bar, and for the buttons. */
  top: number;
  bottom: number;
  sideBySide?: boolean;
  children: ReactNode;
}
const Body = ({ bottom, children, sideBySide = false, top }: BodyProps): ReactElement => (
  <View style={[styles.body, { paddingTop: top, paddingBottom: bottom }, sideBySide && styles.sideBySide]}>
    {children}
  </View>
);
const Region = ({ children }: { children: ReactNode }): ReactElement => <View style={styles.region}>{children}</View>;

const styles = StyleSheet.create({
  body: { flex: 1, alignItems: 'center' },
  sideBySide: { flexDirection: 'row' },
  region: { flex: 1, minWidth: 0, alignItems: 'center', justifyContent: 'center', gap: 16 },
  floating: { position: 'absolute', bottom: 180, alignItems: 'center' },
  start: { minWidth: 180, minHeight: 44 },
});

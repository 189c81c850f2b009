import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { DialogButton } from '../../../core/ui/DialogButton';
import type { AudioCallView, Form } from './AudioCallView';
import { FittingColumn } from './FittingColumn';
import { Peer, Status } from './Peer';
import { EncryptionPlace, GaugePlace, RecordingPlace, RemoteMeterPlace, StatisticsPlace } from './places';

type Layout = (view: AudioCallView) => ReactElement;

/** What lies between the bar and the round buttons, for each way in which a phone is held. */
export const layouts: Record<Form, Layout> = {
  folded: (view) => (
    <Body top={72} bottom={92}>
      <FittingColumn
        pieces={[
          { name: 'peer', drawn: <Peer view={view} /> },
          { name: 'status', drawn: <Status view={view} />, worth: 1 },
          { name: 'levels', drawn: <RemoteMeterPlace {...view} />, worth: 2 },
          { name: 'lock', drawn: <Lock view={view} /> },
        ]}
      />
    </Body>
  ),
  flat: (view) => (
    <Body top={64} bottom={76} sideBySide>
      <Region>
        <Peer view={view} />
      </Region>
      <FittingColumn
        pieces={[
          { name: 'status', drawn: <Status view={view} />, worth: 1 },
          { name: 'gauge', drawn: <GaugePlace {...view} />, worth: 2, isLoose: true },
          { name: 'lock', drawn: <Lock view={view} />, isLoose: true },
        ]}
      />
      <Region>
        <RemoteMeterPlace {...view} />
      </Region>
    </Body>
  ),
  tablet: (view) => (
    <Body top={view.isLandscape ? 76 : 110} bottom={88}>
      <FittingColumn
        pieces={[
          { name: 'peer', drawn: <Peer view={view} /> },
          { name: 'status', drawn: <Status view={view} />, worth: 1 },
          { name: 'statistics', drawn: <StatisticsPlace {...view} />, worth: 2, isLoose: true },
          ...(view.charts.hasTraffic ? [] : [{ name: 'levels', drawn: <RemoteMeterPlace {...view} />, worth: 3 }]),
          { name: 'lock', drawn: <EncryptionPlace {...view} />, isLoose: true },
        ]}
      />
      <View style={styles.aboveButtons}>
        <StartNow view={view} />
        <RecordingPlace {...view} />
      </View>
    </Body>
  ),
  upright: (view) => (
    <Body top={76} bottom={88}>
      <FittingColumn
        pieces={[
          { name: 'peer', drawn: <Peer view={view} /> },
          { name: 'status', drawn: <Status view={view} />, worth: 1 },
          { name: 'gauge', drawn: <GaugePlace {...view} />, worth: 2, isLoose: true },
          { name: 'lock', drawn: <Lock view={view} />, isLoose: true },
          { name: 'levels', drawn: <RemoteMeterPlace {...view} />, worth: 3 },
          { name: 'recording', drawn: <RecordingPlace {...view} /> },
        ]}
      />
    </Body>
  ),
};

/** Once the call is there, the lock takes the place of the button. */
const Lock = ({ view }: { view: AudioCallView }): ReactElement =>
  view.encryption.isSealed || view.encryption.mediaStuck ? <EncryptionPlace {...view} /> : <StartNow view={view} />;

/** Keeps its place when it goes, so that nothing jumps until the call is there. */
const StartNow = ({
  view: { awaitingUserCallStart, startNow, state },
}: {
  view: AudioCallView;
}): ReactElement | null =>
  state === 'established' ? null : (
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
  aboveButtons: { alignItems: 'center', gap: 12, paddingTop: 12 },
  start: { minWidth: 180, minHeight: 44 },
});

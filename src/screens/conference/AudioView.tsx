import { type ReactElement, useEffect } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useWindowEdges } from '../../core/ui/windowEdges';
import { AudioSpeedometer } from '../../quality/AudioSpeedometer';
import { BAR_HEIGHT } from '../call/CallOverlay';
import { CallButton } from '../call/CallButton';
import { BUTTONS_BOTTOM, buttonSize } from './controls';
import { FloatingMirror } from './FloatingMirror';
import { useFreeArea } from './floatingPanels';
import { hasMirror, Mirror } from './Mirror';
import { PeopleList } from './PeopleList';
import { Moderation } from './Moderation';
import { RadioButton } from './Radio';
import type { RoomScreen } from './RoomScreen';

/** The people in the room as a list, with how loud they are. */
export function AudioView({ screen }: { screen: RoomScreen }): ReactElement {
  const { call, isFolded, isLandscape, reconnectingCall, visit } = screen;
  const { bottom, left, right, top } = useWindowEdges().covered;
  const area = useFreeArea(false);
  // Until the user has been asked about the camera, to notice when somebody shows theirs.
  const mayBeAsked = visit.cameraAnswer === 'none' && visit.camera !== null;
  useEffect(() => visit.pictures.choose(mayBeAsked ? 'all' : 'none'), [visit, mayBeAsked]);

  const edges = { top: top + BAR_HEIGHT, paddingLeft: left, paddingRight: right };
  // Nothing lies under the buttons.
  const free = isLandscape ? bottom : bottom + BUTTONS_BOTTOM + buttonSize(screen) + 16;
  const list = (
    <ScrollView role="list" aria-label="Participants" style={[styles.list, { marginBottom: free }]}>
      <PeopleList screen={screen} />
    </ScrollView>
  );
  const summary = (
    <View style={styles.top}>
      <AudioSpeedometer call={call} reconnectingCall={reconnectingCall} />
      {hasMirror(screen) ? <Mirror screen={screen} /> : null}
    </View>
  );
  if (isFolded)
    return (
      <>
        <View style={[styles.view, edges]}>{list}</View>
        <FloatingMirror screen={screen} area={area} />
      </>
    );
  return (
    <View style={[styles.view, edges, isLandscape && styles.wide]}>
      {isLandscape ? (
        <View style={styles.half}>
          {summary}
          <Actions screen={screen} />
        </View>
      ) : (
        <>
          {summary}
          <Actions screen={screen} />
        </>
      )}
      {list}
    </View>
  );
}

/** What concerns everybody. */
const Actions = ({ screen }: { screen: RoomScreen }): ReactElement => (
  <View role="toolbar" aria-label="Everybody" style={styles.actions}>
    <Moderation {...screen} />
    <CallButton
      icon="account-plus"
      label="Invite participants"
      size={buttonSize(screen)}
      onPress={screen.inviteToConferenceFunc}
    />
    <RadioButton {...screen} />
  </View>
);

const styles = StyleSheet.create({
  view: { position: 'absolute', left: 0, right: 0, bottom: 0 },
  wide: { flexDirection: 'row' },
  half: { flex: 1, justifyContent: 'center', gap: 8 },
  list: { flex: 1 },
  top: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 12, marginTop: 10 },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    columnGap: 18,
    rowGap: 8,
    paddingVertical: 10,
  },
});

import { type ReactElement, useEffect, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { useWindowEdges } from '../../core/ui/windowEdges';
import type { Participant, RoomPerson } from '../../nuvrartc/types';
import { BAR_HEIGHT } from '../call/CallOverlay';
import { LineFigures } from './LineFigures';
import { BUTTONS_BOTTOM, buttonSize } from './controls';
import { FloatingPanel, useFreeArea } from './floatingPanels';
import { MatrixTile, SpeakingFrame } from './MatrixTile';
import type { RoomScreen } from './RoomScreen';
import { SelfTile } from './SelfTile';
import { Thumbnails } from './Thumbnails';
import { type Arrangement, arrange, gridFor } from './tileRules';

const OWN_SIZE = { width: 120, height: 160 };

/** The people in the room as pictures. */
export function VideoView({ screen }: { screen: RoomScreen }): ReactElement {
  const { isFullScreen, isLandscape, stage, toggleFullScreen, visit } = screen;
  const { covered } = useWindowEdges();
  const area = useFreeArea(isFullScreen);
  const [isInformed, setInformed] = useState(false);
  const arrangement = arrangementOf(screen);
  usePicturesOf(screen, arrangement);
  const { own, thumbnails, tiles } = arrangement;
  const { columns, rows } = gridFor(tiles.length, isLandscape);
  const cell = { width: `${100 / columns}%`, height: `${100 / rows}%` } as const;
  const hasButtons = !isFullScreen && !isLandscape;
  /** Clear of the buttons, or of the names. */
  const aboveEdge = hasButtons ? BUTTONS_BOTTOM + buttonSize(screen) + 14 : 30;
  return (
    <>
      <Pressable
        aria-label="Participants"
        tabIndex={-1}
        onPress={toggleFullScreen}
        style={[styles.grid, { top: isFullScreen ? 0 : BAR_HEIGHT + covered.top }]}
      >
        {tiles.map(({ label, person }) => (
          <View key={person.id} style={[styles.cell, cell]}>
            {isParticipant(person) ? (
              <MatrixTile participant={person} stage={stage} />
            ) : (
              <SelfTile screen={screen} form="tile" />
            )}
            <SpeakingFrame id={person.id} stage={stage} />
            {label ? <Text style={styles.label}>{label}</Text> : null}
          </View>
        ))}
        {own === 'alone' ? <SelfTile screen={screen} form="alone" /> : null}
        {tiles.length === 0 && own !== 'alone' ? <Text style={styles.nobody}>No video participants</Text> : null}
      </Pressable>
      {thumbnails.length > 0 ? (
        <Thumbnails people={thumbnails} stage={stage} bottom={covered.bottom + aboveEdge} />
      ) : null}
      {own === 'floating' ? (
        <FloatingPanel
          label="Mirror"
          area={area}
          size={OWN_SIZE}
          slip={5}
          corner="right"
          place={screen.mirrorPlace}
          setPlace={screen.moveMirror}
        >
          <SelfTile screen={screen} form="floating" />
        </FloatingPanel>
      ) : null}
      {visit.question ? null : <LineFigures screen={screen} area={area} isOpen={isInformed} setOpen={setInformed} />}
    </>
  );
}

const isParticipant = (person: RoomPerson): person is Participant => 'attach' in person;

function arrangementOf({ call, stage, visit }: RoomScreen): Arrangement<RoomPerson> & { thumbnails: Participant[] } {
  const { figures, floats, matrix, others: people, silent, speakers: pinned } = stage;
  const { id, localIdentity: identity } = call;
  const isFilmed = visit.wantsCamera && visit.camera !== null;
  // No figures tell of the own picture.
  const stalled = isFilmed ? figures.stalled : new Set([...figures.stalled, id]);
  const isSeen = visit.showsMyself && isFilmed && !visit.question;
  const arrangement = arrange<RoomPerson>({
    people,
    pinned,
    occupants: matrix.occupants,
    stalled,
    silent,
    myself: isSeen ? { id, publisherId: id, identity, streams: call.getLocalStreams() } : null,
    floats,
  });
  return { ...arrangement, thumbnails: arrangement.thumbnails.filter(isParticipant) };
}

/**
 * Only what is seen large is sent. While no speaker is seen, also those without a place are awaited: their pictures may
 * move again, and a camera that is off sends nothing.
 */
function usePicturesOf(
  { stage, visit }: RoomScreen,
  { showsSpeakers, thumbnails, tiles }: Arrangement<RoomPerson>,
): void {
  const small = new Set(thumbnails.map(({ id }) => id));
  const seen = showsSpeakers ? tiles.map(({ person }) => person) : stage.others.filter(({ id }) => !small.has(id));
  const ids = [...new Set([...stage.speakers, ...seen].map(({ id }) => id))].sort().join(' ');
  useEffect(() => visit.pictures.choose(new Set(ids.split(' '))), [visit, ids]);
}

const styles = StyleSheet.create({
  grid: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignContent: 'center',
    justifyContent: 'center',
  },
  cell: { borderWidth: 1, borderColor: 'black', overflow: 'hidden' },
  /** In one line with the name, under the buttons. */
  label: {
    position: 'absolute',
    right: 8,
    bottom: 4,
    paddingHorizontal: 10,
    paddingVertical: 2,
    borderRadius: 12,
    overflow: 'hidden',
    color: 'white',
    fontSize: 13,
    lineHeight: 19,
    backgroundColor: 'rgba(33, 150, 243, 0.85)',
    pointerEvents: 'none',
  },
  nobody: { alignSelf: 'center', color: 'white', fontSize: 18, lineHeight: 26 },
});

import { type ReactElement, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useCoveredByKeyboard } from '../../core/ui/screen';
import { useWindowEdges } from '../../core/ui/windowEdges';
import { BAR_HEIGHT } from '../call/CallOverlay';
import { buttonSize, Controls } from './controls';
import { FloatingMirror } from './FloatingMirror';
import { useFreeArea } from './floatingPanels';
import { MIRROR_SIZE } from './Mirror';
import { ChatPlace } from './places';
import type { RoomScreen } from './RoomScreen';

/** In which one writes, with the buttons beside it. The own picture keeps clear of them. */
const FIELD_HEIGHT = 56;

/** What is said in the room, with the few buttons that nobody can do without. */
export function ChatView({ screen }: { screen: RoomScreen }): ReactElement {
  const { isLandscape, visit } = screen;
  const { bottom, left, right, top } = useWindowEdges().covered;
  const keyboard = useCoveredByKeyboard();
  const free = useFreeArea(false);
  const area = {
    ...free,
    top: free.top + (isLandscape ? 0 : buttonSize(screen)),
    bottom: free.bottom - Math.max(0, keyboard - bottom) - FIELD_HEIGHT,
  };
  useEffect(() => {
    visit.pictures.choose('none');
    visit.chat.setRead(true);
    return () => visit.chat.setRead(false);
  }, [visit]);
  return (
    <>
      <View style={[styles.view, { top: top + BAR_HEIGHT, left, right, bottom: Math.max(bottom, keyboard) }]}>
        {isLandscape ? null : (
          <View role="toolbar" aria-label="Conference" style={styles.buttons}>
            <Controls screen={screen} size={buttonSize(screen) - 8} opens="below" />
          </View>
        )}
        <View style={styles.chat}>
          <ChatPlace {...screen} />
        </View>
      </View>
      {area.bottom - area.top < MIRROR_SIZE.height ? null : <FloatingMirror screen={screen} area={area} />}
    </>
  );
}

const styles = StyleSheet.create({
  view: { position: 'absolute' },
  buttons: { zIndex: 2, flexDirection: 'row', justifyContent: 'center', gap: 14, paddingVertical: 8 },
  chat: { flex: 1, minHeight: 0 },
});

import { type ReactElement, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';
import { useModalColors } from '../../core/ui/paperTheme';
import { useWindowSize } from '../../core/ui/screen';
import type { RoomPerson } from '../../nuvrartc/types';
import { tileName } from './personNames';
import type { RoomScreen } from './RoomScreen';
import {
  byName,
  choiceOf,
  isComplete,
  type SpeakerChoice,
  type SpeakerMode,
  speakersIn,
  withMode,
  withPick,
} from './speakerChoice';

/** Who is seen large by everybody in the room. */
export function SpeakerSelectionModal({ screen }: { screen: RoomScreen }): ReactElement {
  const { open, opened } = screen;
  const close = (): void => open(null);
  return (
    <DialogWindow visible={opened === 'speakers'} onBack={close} onBackdropPress={close}>
      <Speakers screen={screen} close={close} />
    </DialogWindow>
  );
}

const modes: { mode: SpeakerMode; icon: IconName; label: string }[] = [
  { mode: 'grid', icon: 'view-grid', label: 'Grid' },
  { mode: 'one', icon: 'account', label: '1 speaker' },
  { mode: 'two', icon: 'account-multiple', label: '2 speakers' },
];

function Speakers({ close, screen: { call, stage } }: { screen: RoomScreen; close(): void }): ReactElement {
  const [choice, setChoice] = useState<SpeakerChoice>(() => choiceOf(stage.speakers));
  const { id, localIdentity: identity } = call;
  const myself = { id, publisherId: id, identity, streams: call.getLocalStreams() };
  const people = byName([...stage.filmed, myself]);
  const apply = (): void => {
    stage.pin(speakersIn(choice));
    close();
  };
  const pick = (column: 0 | 1) => (person: RoomPerson) => setChoice(withPick(choice, person, column));
  const [first, second] = choice.slots;
  const { height } = useWindowSize();
  return (
    <DialogCard
      title="Speaker selection"
      buttons={
        <>
          <DialogButton mode="text" label="Cancel" onPress={close} />
          <DialogButton label="Apply" disabled={!isComplete(choice)} onPress={apply} />
        </>
      }
    >
      <View style={styles.modes}>
        {modes.map((one) => (
          <Mode
            key={one.mode}
            {...one}
            isChosen={one.mode === choice.mode}
            choose={() => setChoice(withMode(choice, one.mode))}
          />
        ))}
      </View>
      <View style={[styles.body, { minHeight: Math.min(240, 0.3 * height) }]}>
        {choice.mode === 'grid' ? (
          <Text style={styles.text}>All participants share the screen equally — no pinned speakers.</Text>
        ) : (
          <Column
            title={choice.mode === 'one' ? 'Speaker' : 'Speaker 1'}
            people={people}
            chosen={first}
            pick={pick(0)}
          />
        )}
        {choice.mode === 'two' ? <Column title="Speaker 2" people={people} chosen={second} pick={pick(1)} /> : null}
      </View>
    </DialogCard>
  );
}

interface ModeProps {
  icon: IconName;
  label: string;
  isChosen: boolean;
  choose(): void;
}

function Mode({ choose, icon, isChosen, label }: ModeProps): ReactElement {
  const { divider, link, textSecondary } = useModalColors();
  const color = isChosen ? link : textSecondary;
  return (
    <Pressable
      role="radio"
      aria-checked={isChosen}
      aria-label={`Layout: ${label}`}
      onPress={choose}
      style={[styles.mode, { borderColor: isChosen ? link : divider }, isChosen && { backgroundColor: `${link}22` }]}
    >
      <Icon name={icon} size={24} color={color} />
      <Text style={[styles.label, { color }, isChosen && styles.chosen]}>{label}</Text>
    </Pressable>
  );
}

interface ColumnProps {
  title: string;
  people: readonly RoomPerson[];
  chosen: RoomPerson | null;
  pick(person: RoomPerson): void;
}

function Column({ chosen, people, pick, title }: ColumnProps): ReactElement {
  const { link, textPrimary, textSecondary } = useModalColors();
  return (
    <View role="radiogroup" aria-label={title} style={styles.column}>
      <Text numberOfLines={1} style={[styles.label, { color: textSecondary }]}>
        {chosen ? `${title} — ${tileName(chosen.identity)}` : title}
      </Text>
      {people.map((person) => {
        const isChosen = person.id === chosen?.id;
        const name = tileName(person.identity) || '(no name)';
        return (
          <Pressable
            key={person.id}
            role="radio"
            aria-checked={isChosen}
            aria-label={name}
            onPress={() => pick(person)}
            style={[styles.person, isChosen && { backgroundColor: `${link}22` }]}
          >
            <Icon
              name={isChosen ? 'check-circle' : 'circle-outline'}
              size={20}
              color={isChosen ? link : textSecondary}
            />
            <Text
              numberOfLines={1}
              style={[styles.name, { color: isChosen ? link : textPrimary }, isChosen && styles.chosen]}
            >
              {name}
            </Text>
          </Pressable>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  modes: { flexDirection: 'row', gap: 8 },
  mode: { flex: 1, minHeight: 64, alignItems: 'center', justifyContent: 'center', borderWidth: 1, borderRadius: 10 },
  label: { fontSize: 13, lineHeight: 18, letterSpacing: 0 },
  chosen: { fontWeight: 'bold' },
  /** The same for all, so that the buttons stay where they are. */
  body: { flexDirection: 'row', gap: 12 },
  text: { flex: 1, fontSize: 16, lineHeight: 22 },
  column: { flex: 1, minWidth: 0, gap: 2 },
  person: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 44,
    paddingHorizontal: 8,
    borderRadius: 8,
  },
  name: { flex: 1, fontSize: 16, lineHeight: 22, writingDirection: 'auto' },
});

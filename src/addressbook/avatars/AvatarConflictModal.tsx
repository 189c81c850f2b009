import { type ReactElement, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Divider, Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { SIDE } from '../../core/ui/DialogContent';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { useFileUrl } from '../../core/ui/fileUrl';
import { Icon } from '../../core/ui/Icon';
import { useModalColors } from '../../core/ui/paperTheme';
import { Picture } from '../../core/ui/Picture';
import type { AvatarChoice, AvatarConflictItem, Side } from './types';

const PICTURE = 64;

export interface AvatarConflictModalProps {
  show: boolean;
  /** By name. */
  items: readonly AvatarConflictItem[];
  onConfirm(choice: AvatarChoice): void;
}

/** Which picture stays, for each contact that has one on the server and another one here. There is no way around it. */
export const AvatarConflictModal = ({ items, onConfirm, show }: AvatarConflictModalProps): ReactElement => (
  <DialogWindow visible={show && items.length > 0} onBack={() => undefined}>
    <ConflictCard items={items} onConfirm={onConfirm} />
  </DialogWindow>
);

const choiceOf = (items: readonly AvatarConflictItem[], side?: Side): AvatarChoice =>
  Object.fromEntries(items.map((item) => [item.contactId, side ?? item.default]));

function ConflictCard({ items, onConfirm }: Omit<AvatarConflictModalProps, 'show'>): ReactElement {
  const [chosen, setChosen] = useState({ items, choice: choiceOf(items) });
  if (chosen.items !== items) setChosen({ items, choice: choiceOf(items) });
  const { choice } = chosen;
  const choose = (change: AvatarChoice): void => setChosen({ items, choice: { ...choice, ...change } });
  return (
    <DialogCard
      title="Contact pictures"
      buttons={<Foot choice={choice} confirm={() => onConfirm({ ...choice })} />}
      list={{
        data: items,
        extraData: choice,
        keyExtractor: ({ contactId }) => contactId,
        renderItem: ({ item }) => (
          <Row
            item={item}
            chosen={choice[item.contactId] ?? item.default}
            choose={(side) => choose({ [item.contactId]: side })}
          />
        ),
      }}
    >
      <Head count={items.length} chooseAll={(side) => choose(choiceOf(items, side))} />
    </DialogCard>
  );
}

function Head({ chooseAll, count }: { count: number; chooseAll(side: Side): void }): ReactElement {
  const { textPrimary } = useModalColors();
  return (
    <>
      <Text style={[styles.introduction, { color: textPrimary }]}>
        {count === 1 ? 'This contact has' : `${count} contacts have`} a picture on the server and on this device. Choose
        which to keep; a picture kept from this device replaces the server one on all your devices.
      </Text>
      <View style={[styles.row, styles.overRows]}>
        <View style={styles.name} />
        {(['server', 'local'] as const).map((side) => (
          <View key={side} style={styles.column}>
            <Text style={styles.heading}>{side === 'server' ? 'On the server' : 'On this device'}</Text>
            <DialogButton compact mode="text" label="Select All" onPress={() => chooseAll(side)} />
          </View>
        ))}
      </View>
      <Divider />
    </>
  );
}

interface RowProps {
  item: AvatarConflictItem;
  chosen: Side;
  choose(side: Side): void;
}

function Row({ choose, chosen, item }: RowProps): ReactElement {
  const { textPrimary, textSecondary } = useModalColors();
  const { detail, localPhoto, localSource, localTime, name, serverDevice, serverPhoto, serverTime } = item;
  return (
    <>
      <View style={styles.row}>
        <View style={styles.name}>
          <Text numberOfLines={2} style={[styles.nameText, { color: textPrimary }]}>
            {name}
          </Text>
          {detail && detail !== name ? (
            <Text numberOfLines={1} style={[styles.small, { color: textSecondary }]}>
              {detail}
            </Text>
          ) : null}
        </View>
        <Cell
          label={`Keep the server picture of ${name}`}
          picture={serverPhoto}
          source={serverDevice}
          time={serverTime}
          isChosen={chosen === 'server'}
          choose={() => choose('server')}
        />
        <Cell
          label={`Keep the picture on this device of ${name}`}
          picture={localPhoto}
          source={localSource === 'phonebook' ? 'Phonebook' : 'This device'}
          time={localTime}
          isChosen={chosen === 'local'}
          choose={() => choose('local')}
        />
      </View>
      <Divider />
    </>
  );
}

interface CellProps {
  label: string;
  picture: string | null;
  source: string;
  time: number | null;
  isChosen: boolean;
  choose(): void;
}

function Cell({ choose, isChosen, label, picture, source, time }: CellProps): ReactElement {
  const { accent, textPrimary, textSecondary } = useModalColors();
  const when = timeText(time);
  return (
    <Pressable
      role="checkbox"
      aria-label={label}
      aria-checked={isChosen}
      onPress={choose}
      style={[styles.column, styles.cell, { borderColor: isChosen ? accent : 'transparent' }]}
    >
      <View style={isChosen ? null : styles.faded}>
        {picture ? <Face key={picture} picture={picture} /> : <View style={[styles.picture, styles.nobody]} />}
      </View>
      <View style={styles.keep}>
        <Icon
          name={isChosen ? 'checkbox-marked' : 'checkbox-blank-outline'}
          size={20}
          color={isChosen ? accent : textSecondary}
        />
        <Text style={[styles.small, { color: textPrimary }]}>Keep</Text>
      </View>
      <Text numberOfLines={2} style={[styles.small, styles.source, { color: textSecondary }]}>
        {when ? `${source}\n${when}` : source}
      </Text>
    </Pressable>
  );
}

function Face({ picture }: { picture: string }): ReactElement {
  const { failed, url } = useFileUrl(picture);
  return (
    <View style={[styles.picture, styles.nobody]}>
      {url ? <Picture address={url} alt="" onError={failed} style={styles.picture} /> : null}
    </View>
  );
}

function timeText(time: number | null): string {
  const date = new Date(time ?? Number.NaN);
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleString(undefined, { dateStyle: 'short', timeStyle: 'short' });
}

function Foot({ choice, confirm }: { choice: AvatarChoice; confirm(): void }): ReactElement {
  const { textSecondary } = useModalColors();
  const sides = Object.values(choice);
  const fromServer = sides.filter((side) => side === 'server').length;
  return (
    <>
      <Text style={[styles.counts, { color: textSecondary }]}>
        {fromServer} from the server, {sides.length - fromServer} from this device
      </Text>
      <DialogButton label="Confirm" onPress={confirm} />
    </>
  );
}

const styles = StyleSheet.create({
  introduction: { fontSize: 14, lineHeight: 20, letterSpacing: 0 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 4, paddingHorizontal: 8, paddingVertical: 4 },
  overRows: { marginHorizontal: -SIDE },
  name: { width: 92, paddingLeft: 8 },
  nameText: { fontSize: 14, lineHeight: 19, fontWeight: '600', letterSpacing: 0, writingDirection: 'auto' },
  small: { fontSize: 12, lineHeight: 16, letterSpacing: 0 },
  column: { flex: 1, minWidth: 0, alignItems: 'center' },
  heading: { fontSize: 13, lineHeight: 18, fontWeight: '600', letterSpacing: 0, textAlign: 'center' },
  cell: { gap: 4, paddingVertical: 6, paddingHorizontal: 2, borderWidth: 2, borderRadius: 12 },
  picture: { width: PICTURE, height: PICTURE, borderRadius: PICTURE / 2 },
  nobody: { backgroundColor: '#9E9E9E' },
  /** Which one stays is to be seen at a glance. */
  faded: { opacity: 0.4 },
  keep: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  /** Date and time fit on a small phone too. */
  source: { fontSize: 11, textAlign: 'center' },
  counts: { flexShrink: 1, marginRight: 'auto', fontSize: 13, lineHeight: 18, letterSpacing: 0 },
});

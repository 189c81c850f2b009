import { memo, type ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import { getModalColors } from '../../core/ui/paperTheme';
import { pressAndHold } from '../../core/ui/pressAndHold';
import { activityTime } from './activityTime';
import type { Listed } from './contactListRules';
import { type CardTexts, type CardView, cardTexts } from './cardTexts';
import { AvatarOrGravatar } from './UserIcon';

export interface ContactCardProps extends CardView {
  contact: Listed;
  setTargetUri(address: string, contact: Listed): void;
  onLongPress(contact: Listed): void;
  /** Contacts are being picked. */
  selectMode: boolean;
  selected: boolean;
  /** A merge of the picked contacts would keep this one. */
  mergeWinner: boolean;
  /** The user shares a place with the contact, and the other way round. */
  isSharedWith: boolean;
  isSharing: boolean;
  /** Redraws the card when the colours change. */
  darkMode: boolean;
  fontScale: number;
  /** Of the grid. */
  columns: number;
  /** An activity of today shows its time, an earlier one its date. */
  today: string;
}

/** Below each card. */
export const CARD_GAP = 6;

/** Two lines of text, and air. */
export const cardHeight = (fontScale: number): number =>
  fontScale <= 1 ? 75 : Math.max(70, Math.ceil(30 + 42 * fontScale));

const grounds = {
  day: { card: '#FFFFFF', winner: '#d7f0dd' },
  night: { card: '#2A2A2A', winner: '#1b3a2b' },
};

/** One row of the contact list. Thousands may follow each other quickly, so it is drawn again only for what it shows. */
export const ContactCard = memo(function ContactCard(props: ContactCardProps): ReactElement {
  const { contact, mergeWinner, selected, selectMode, setTargetUri } = props;
  const colors = getModalColors();
  const ground = grounds[props.darkMode ? 'night' : 'day'];
  const texts = cardTexts(contact, props);
  const canBePressed = !(selectMode && contact.searchNew);
  return (
    <View style={[styles.cell, { width: `${100 / props.columns}%` }]}>
      <Pressable
        // Holding it begins to select. What lies under the finger must stay then, or lifting that finger presses a button
        // that has come up there: so the card takes all touches itself, and its role is the same in both modes.
        pointerEvents="box-only"
        role="button"
        {...(selectMode && { 'aria-pressed': selected })}
        aria-label={spoken(props, texts)}
        disabled={!canBePressed}
        onPress={() => setTargetUri(contact.uri, contact)}
        {...(!contact.searchNew && pressAndHold(() => props.onLongPress(contact)))}
        style={({ pressed }) => [
          styles.card,
          {
            height: cardHeight(props.fontScale),
            backgroundColor: mergeWinner ? ground.winner : ground.card,
          },
          pressed && { backgroundColor: colors.panel },
        ]}
      >
        <View>
          <AvatarOrGravatar identity={contact} size={50} />
          <Origin contact={contact} />
        </View>
        <View style={styles.main}>
          <Text numberOfLines={1} style={[styles.title, { color: colors.textPrimary }]}>
            {texts.title}
          </Text>
          <View style={styles.line}>
            {props.isSharing ? <Icon name="map-marker-radius" size={16} color={colors.danger} /> : null}
            <Text numberOfLines={1} style={[styles.subtitle, { color: colors.textSecondary }]}>
              {texts.subtitle}
            </Text>
          </View>
        </View>
        {selectMode ? (
          <Icon
            name={selected ? 'check-circle' : 'circle-outline'}
            size={24}
            color={selected ? colors.link : colors.textSecondary}
          />
        ) : (
          <Facts {...props} isTelephone={texts.isTelephone} />
        )}
      </Pressable>
    </View>
  );
});

function spoken({ contact, isSharedWith, isSharing }: ContactCardProps, { subtitle, title }: CardTexts): string {
  const unread = contact.unread?.length ?? 0;
  return [
    title,
    unread > 0 && `${unread} unread`,
    isSharing && 'shares a location with you',
    isSharedWith && 'sees your location',
    subtitle !== title && subtitle,
  ]
    .filter(Boolean)
    .join(', ');
}

/** Whom nobody has stored yet, and who comes from the phone book. */
function Origin({ contact }: { contact: Listed }): ReactElement | null {
  if (contact.searchNew) return <Text style={[styles.origin, styles.new]}>New</Text>;
  const isFromPhoneBook = contact.type === 'contact' || contact.tags.includes('ab') || contact.properties?.ab_id;
  if (!isFromPhoneBook) return null;
  return (
    <View style={[styles.origin, styles.phoneBook]}>
      <Icon name="phone" size={11} color="white" />
    </View>
  );
}

function Facts({
  contact,
  isSharedWith,
  isTelephone,
  today,
}: ContactCardProps & { isTelephone: boolean }): ReactElement {
  const colors = getModalColors();
  const { prettyStorage, searchNew, timestamp, unread = [] } = contact;
  return (
    <View style={styles.facts}>
      <View style={[styles.line, styles.firstFacts]}>
        {isSharedWith ? <Icon name="map-marker-radius" size={16} color={colors.danger} /> : null}
        {unread.length > 0 ? <Text style={styles.unread}>{unread.length}</Text> : null}
        {timestamp && !searchNew ? (
          <Text style={[styles.small, { color: colors.textSecondary }]}>
            {activityTime(timestamp, new Date(today))}
          </Text>
        ) : null}
      </View>
      <View style={styles.lastFacts}>
        {isTelephone ? (
          <Icon name="dialpad" size={16} color={colors.textSecondary} />
        ) : (
          <Text style={[styles.small, { color: colors.textSecondary }]}>{prettyStorage}</Text>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  cell: { paddingHorizontal: 4, paddingBottom: CARD_GAP },
  card: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 12, borderRadius: 12 },
  main: { flex: 1, minWidth: 0, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  title: { fontSize: 16, lineHeight: 21, fontWeight: '600', letterSpacing: 0, writingDirection: 'auto' },
  subtitle: { flexShrink: 1, fontSize: 14, lineHeight: 19, letterSpacing: 0, writingDirection: 'auto' },
  facts: { alignItems: 'flex-end', gap: 2 },
  firstFacts: { minHeight: 21 },
  lastFacts: { minHeight: 19, justifyContent: 'center' },
  small: { fontSize: 12, lineHeight: 17, letterSpacing: 0 },
  unread: {
    minWidth: 20,
    paddingHorizontal: 6,
    borderRadius: 10,
    fontSize: 12,
    lineHeight: 20,
    fontWeight: '700',
    letterSpacing: 0,
    textAlign: 'center',
    color: 'white',
    backgroundColor: '#D32F2F',
  },
  origin: { position: 'absolute', left: -4, bottom: -3 },
  new: {
    paddingHorizontal: 5,
    borderRadius: 8,
    fontSize: 10,
    lineHeight: 15,
    fontWeight: '700',
    letterSpacing: 0,
    color: 'white',
    backgroundColor: '#2E7D32',
  },
  phoneBook: {
    width: 18,
    height: 18,
    borderRadius: 9,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: '#757575',
  },
});

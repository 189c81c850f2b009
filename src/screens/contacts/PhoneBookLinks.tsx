import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';
import { useModalColors } from '../../core/ui/paperTheme';
import { TouchMargin } from '../../core/ui/TouchMargin';
import { userPart } from '../../foundation/addressParts';
import type { SystemContact } from '../../platform/modules';
import { phone } from '../../platform/phone';

type Entry = Partial<SystemContact>;

export interface PhoneBookLinksProps {
  /** The contact's first address, as it stands in its row. */
  address: string;
  name: string;
  /** Reads the phone book again, for all contacts. */
  refreshAddressBook?: (() => Promise<void>) | undefined;
}

/** Who has this address in the phone's own book, and the way there. */
export function PhoneBookLinks({ address, name, refreshAddressBook }: PhoneBookLinksProps): ReactElement | null {
  const [refreshes, setRefreshes] = useState(0);
  const linked = useAnswer(findLinked, address, refreshes);
  const namesake = useAnswer(findNamesake, linked?.length === 0 ? namedApart(name, address) : '', refreshes);
  const { textSecondary } = useModalColors();

  const refresh = useEffectEvent(async () => {
    try {
      await refreshAddressBook?.();
    } catch (error) {
      report('address book refresh failed:')(error as Error);
    }
    setRefreshes((count) => count + 1);
  });
  useEffect(() => {
    const returning = phone.app.onState((state) => state === 'active' && void refresh());
    return () => returning.remove();
  }, []);

  const isAndroid = phone.device.os === 'android';
  /** On Android, the user comes back to the app, and it hears of that. */
  async function open(entry: Entry): Promise<void> {
    await openCard(entry);
    if (!isAndroid) await refresh();
  }
  return (
    <View style={styles.row}>
      {linked?.map((entry, place) => (
        <Link
          key={entry.id ?? entry.lookupUri ?? place}
          text={entry.name || `Contact ${place + 1}`}
          isStarred={entry.starred}
          onPress={(isAndroid ? entry.lookupUri : entry.id) ? () => void open(entry) : undefined}
        />
      ))}
      {linked?.length === 0 && isAndroid && namesake !== null ? (
        <Link
          icon="account-plus-outline"
          text={namesake[0] ? `Link to “${namesake[0].name}”` : 'Add to a phone contact'}
          onPress={() => void addAddress(namesake[0], address, name)}
        />
      ) : null}
      {linked?.length === 0 && !isAndroid ? (
        <>
          <Icon name="account-question-outline" size={16} color={textSecondary} />
          <Text style={[styles.text, { color: textSecondary }]}>No phone contact linked</Text>
        </>
      ) : null}
    </View>
  );
}

interface LinkProps {
  text: string;
  icon?: IconName;
  isStarred?: boolean | undefined;
  onPress?: (() => void) | undefined;
}

function Link({ icon = 'account-check-outline', isStarred = false, onPress, text }: LinkProps): ReactElement {
  const { isDark, textPrimary, textSecondary } = useModalColors();
  const amber = isDark ? '#FFCA28' : '#B26A00';
  const green = isDark ? '#81C784' : '#2E7D32';
  return (
    <Pressable
      role={onPress ? 'button' : undefined}
      aria-label={isStarred ? `${text}, starred` : text}
      disabled={!onPress}
      onPress={onPress}
      style={({ pressed }) => [
        styles.link,
        { borderColor: isStarred ? amber : textSecondary },
        pressed && styles.pressed,
      ]}
    >
      <TouchMargin by={6} />
      <Icon name={isStarred ? 'star' : icon} size={16} color={isStarred ? amber : green} />
      <Text numberOfLines={1} style={[styles.text, { color: textPrimary }]}>
        {text}
      </Text>
      {onPress ? <Icon name="open-in-new" size={14} color={textSecondary} /> : null}
    </Pressable>
  );
}

/** Null until the answer is here. One that comes late is dropped, and an empty question isn't asked. */
function useAnswer(
  find: (question: string) => Promise<readonly Entry[]>,
  question: string,
  refreshes: number,
): readonly Entry[] | null {
  const [answer, setAnswer] = useState<{ question: string; entries: readonly Entry[] } | null>(null);
  useEffect(() => {
    let isWanted = true;
    const asked = question.trim() ? find(question.trim()) : Promise.resolve([]);
    void asked.then((found) => isWanted && setAnswer({ question, entries: found }));
    return () => void (isWanted = false);
  }, [find, question, refreshes]);
  return answer?.question === question ? answer.entries : null;
}

async function findLinked(address: string): Promise<readonly Entry[]> {
  const { AndroidSettings, APNSTokenModule } = phone.modules;
  try {
    if (phone.device.os === 'android') return listOf(await AndroidSettings?.getSystemContacts(address));
    return listOf((await APNSTokenModule?.hasSystemContactForUri(address))?.matches);
  } catch (error) {
    report('OS contact lookup failed:')(error as Error);
    return [];
  }
}

/** Nobody, unless exactly one entry has the name. */
async function findNamesake(name: string): Promise<readonly Entry[]> {
  try {
    const found = listOf(await phone.modules.AndroidSettings?.getSystemContactsByName(name));
    return found.length === 1 ? found : [];
  } catch (error) {
    report('OS name lookup failed:')(error as Error);
    return [];
  }
}

const listOf = (answer: readonly Entry[] | undefined): readonly Entry[] => (Array.isArray(answer) ? answer : []);

/** Empty for whoever is only named by the address. */
function namedApart(name: string, address: string): string {
  const plain = name.trim();
  const echoes = [address.trim(), userPart(address.trim())].map((text) => text.toLowerCase());
  return echoes.includes(plain.toLowerCase()) ? '' : plain;
}

/** On iOS it lies over the app, and this completes once it is closed; on Android the app comes back to the front. */
async function openCard({ id, lookupUri }: Entry): Promise<void> {
  try {
    if (phone.device.os === 'android') await phone.modules.AndroidSettings?.openContactCardByUri(lookupUri!);
    else await phone.phoneBook.openContact({ recordID: id! });
  } catch (error) {
    report('open OS card failed:')(error as Error);
  }
}

async function addAddress(card: Entry | undefined, address: string, name: string): Promise<void> {
  try {
    await phone.modules.AndroidSettings?.addEmailToContactCard(card?.lookupUri ?? null, address.trim(), name.trim());
  } catch (error) {
    report('add address to card failed:')(error as Error);
  }
}

const report =
  (what: string) =>
  ({ message }: Error): void =>
    console.log('[contact]', what, message);

const styles = StyleSheet.create({
  /** As high as a link, so that nothing moves when the answer comes. */
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 8,
    minHeight: 32,
  },
  link: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    height: 32,
    maxWidth: '100%',
    paddingHorizontal: 10,
    borderWidth: 1,
    borderRadius: 16,
  },
  pressed: { opacity: 0.6 },
  text: { flexShrink: 1, fontSize: 13, lineHeight: 18, letterSpacing: 0, writingDirection: 'auto' },
});

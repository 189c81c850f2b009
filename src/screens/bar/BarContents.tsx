import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { ProgressBar, Text } from 'react-native-paper';
import { useBackButton } from '../../core/ui/screen';
import { AvatarOrGravatar } from '../contacts/UserIcon';
import { isDeletedMode } from '../home/homeCategories';
import { Pulsing } from '../home/Pulsing';
import { BarButton } from './BarButton';
import { BarMenu } from './BarMenu';
import { barSizes } from './barSizes';
import { barTitle } from './barTitle';
import { useWarmup, warmupText } from './callWarmup';
import { ConnectionBell } from './ConnectionBell';
import type { NavigationBar } from './NavigationBar';
import { NuvraAppbarContent } from './NuvraAppbarContent';
import type { NavigationBarProps } from './route';

/** What is seen of the bar, from left to right. */
export function BarContents({ bar }: { bar: NavigationBar }): ReactElement {
  const { props } = bar;
  const { callActive, hasCallBehind, isFolded, isTablet, selectedContact } = props;
  const { avatar, icon } = barSizes(isFolded, isTablet);
  return (
    <>
      {selectedContact || props.sharingAction ? (
        <BarButton icon="arrow-left" label="Back" size={Math.round(1.4 * icon)} onPress={props.goBackFunc} />
      ) : (
        <View style={styles.edge} />
      )}
      {selectedContact ? (
        <View style={styles.avatar}>
          <AvatarOrGravatar identity={selectedContact} size={avatar} />
        </View>
      ) : null}
      <Title {...props} />
      {isTablet && props.syncPercentage !== 100 ? <ReplayProgress percentage={props.syncPercentage} /> : null}
      {!selectedContact &&
      !(props.searchContacts && canHideSearch(props)) &&
      !hasCallBehind &&
      props.shareRows.length === 0 ? (
        <ConnectionBell
          size={icon}
          connection={props.connection}
          registrationState={props.registrationState}
          registerErrorCode={props.registerErrorCode}
          isSyncing={props.firstSyncPending || props.journalSyncActive}
          dnd={props.dnd}
          toggleDnd={() => void props.toggleDnd()}
        />
      ) : null}
      <SearchButton {...props} size={icon} />
      {hasCallBehind ? (
        <Pulsing isStill={!callActive}>
          <BarButton
            icon="phone-in-talk"
            label="Call in progress — tap to return"
            size={icon}
            background="rgba(40, 167, 69, 0.95)"
            onPress={props.goBackToCallFunc}
          />
        </Pulsing>
      ) : null}
      <ShareMarker bar={bar} size={icon} />
      {hasMenu(props) ? <BarMenu bar={bar} size={icon} /> : null}
    </>
  );
}

/** Reminds the user of everybody who sees them. In the only such chat, its own button does. */
function ShareMarker({ bar, size }: { bar: NavigationBar; size: number }): ReactElement | null {
  const { callActive, locationEngine, selectedContact, shareRows } = bar.props;
  const peers = new Set(shareRows.map(({ uri }) => uri));
  if (peers.size === 0 || (peers.size === 1 && selectedContact && peers.has(selectedContact.uri))) return null;
  const show = (): void => {
    locationEngine._dumpActiveShareSessions();
    bar.showActiveShares(null);
  };
  return (
    <Pulsing isStill={!callActive && shareRows.every(({ paused }) => paused)}>
      <BarButton
        icon="map-marker-radius"
        label={
          peers.size === 1
            ? 'Location sharing active — tap to stop'
            : `Location sharing active to ${peers.size} contacts — tap to manage`
        }
        size={size}
        background="rgba(220, 53, 69, 0.95)"
        onPress={show}
      />
    </Pulsing>
  );
}

/** The chat's search bar and the folders of deleted people have buttons of their own. */
const hasMenu = ({ activeContactsFilter, searchMessages, selectedContact }: NavigationBarProps): boolean =>
  selectedContact ? !searchMessages : !isDeletedMode(activeContactsFilter);

function Title(props: NavigationBarProps): ReactElement {
  const { accountId, call, displayName, isFolded, isTablet, localMedia, selectedContact, systemMessage } = props;
  const warmup = useWarmup(call);
  const { title, subtitle } = barTitle(selectedContact, accountId, displayName);
  const sizes = barSizes(isFolded, isTablet);
  return (
    <NuvraAppbarContent
      title={title}
      subtitle={systemMessage || (warmup && warmupText(warmup, localMedia !== null)) || subtitle}
      titleStyle={{ fontSize: sizes.title, lineHeight: 1.3 * sizes.title }}
      subtitleStyle={{ fontSize: sizes.subtitle, lineHeight: 1.35 * sizes.subtitle }}
    />
  );
}

/** A phone on its side has no room for a search field that is always there. */
const canHideSearch = ({ inviteContacts, isLandscape, isTablet }: NavigationBarProps): boolean =>
  isLandscape && !isTablet && !inviteContacts;

/** On the contact list there is one only where the search field comes and goes. */
function SearchButton(props: NavigationBarProps & { size: number }): ReactElement | null {
  const { isFolded, selectedContact, size } = props;
  const [isOpen, toggle] = selectedContact
    ? [props.searchMessages, props.toggleSearchMessages]
    : [props.searchContacts, props.toggleSearchContacts];
  const isThere = !isFolded && (selectedContact !== null || canHideSearch(props));
  useBackButton(isThere && isOpen, toggle);
  if (!isThere) return null;
  const [icon, search] = selectedContact
    ? (['text-search', 'Search messages'] as const)
    : (['magnify', 'Search contacts'] as const);
  return (
    <BarButton
      icon={isOpen ? 'close' : icon}
      label={isOpen ? 'Close search' : search}
      size={size}
      background="white"
      color="#1F2A37"
      onPress={toggle}
    />
  );
}

const ReplayProgress = ({ percentage }: { percentage: number }): ReactElement => (
  <View style={styles.progress}>
    <ProgressBar progress={percentage / 100} color="#2196F3" style={styles.track} />
    <Text style={styles.percentage}>Replay journal: {Math.round(percentage)}%</Text>
  </View>
);

const styles = StyleSheet.create({
  edge: { width: 12 },
  avatar: { marginRight: 10 },
  progress: { width: 150, marginHorizontal: 12, gap: 4 },
  track: { height: 6, borderRadius: 3, backgroundColor: 'white' },
  percentage: { fontSize: 12, lineHeight: 16, color: 'orange' },
});

import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from 'react-native-paper';
import { PasswordChanged } from '../../accounts/PasswordChanged';
import { ConfirmActionModal } from '../../core/ui/ConfirmActionModal';
import { darkMode } from '../../core/ui/darkMode';
import { PlatformToggle } from '../../core/ui/PlatformToggle';
import { phone } from '../../platform/phone';
import { AudioRecorder } from '../chat/audio/AudioRecorder';
import { ChatFilterSortBar } from './bars/ChatFilterSortBar';
import { ContactsCategoryBar } from './bars/ContactsCategoryBar';
import { ContactsListBanners, DndBanner, PhoneBookBanner } from './bars/ContactsListBanners';
import { fieldColors } from './bars/fieldColors';
import { CaregiverNotice, NoKeyWarning } from './bars/HomeNotices';
import { RoundButton, SessionButtonsBar } from './bars/SessionButtonsBar';
import { ConferenceModal } from './ConferenceModal';
import { HomeListArea } from './HomeListArea';
import { HomeSearchBar } from './HomeSearchBar';
import { categoryFilterItems, categorySortItems, isDeletedMode, navigationItems } from './homeCategories';
import * as rules from './homeRules';
import { conferenceTarget } from './homeTargets';
import type { ReadyBox } from './ReadyBox';

/** From top to bottom: what the user should know, where to type, what can be done, and the people. */
export function HomeLayout({ home }: { home: ReadyBox }): ReactElement {
  const { props, state, view } = home;
  const { recording, recordingFile } = state.recorderState;
  const isForReceivers = rules.isPickingReceivers(props);
  const searchBar = rules.showSearchBar(view) ? <HomeSearchBar home={home} /> : null;
  return (
    <View style={styles.screen}>
      {rules.showNoKeyWarning(view) ? <NoKeyWarning /> : null}
      {rules.showCategoryBar(view) ? (
        <ChatFilterSortBar
          filterItems={categoryFilterItems(view)}
          sortItems={categorySortItems(view)}
          onPress={home.filterHistory}
        />
      ) : null}
      {rules.showBanners(view) && props.appDnd ? <DndBanner onToggleDnd={() => void props.toggleDnd()} /> : null}
      {isForReceivers ? null : searchBar}
      {rules.showButtonsBar(view) && !props.isFolded ? <SessionButtonsBar home={home} view={view} /> : null}
      {props.autoAnswerMode && !props.selectedContact ? <CaregiverNotice /> : null}
      {rules.showFullSizeSwitch(view) ? (
        <View style={[styles.switch, { backgroundColor: fieldColors().ground }]}>
          <PlatformToggle label="Full size" value={!props.resizeContent} onValueChange={props.toggleResizeContent} />
        </View>
      ) : null}
      {isForReceivers ? searchBar : null}
      {rules.showPhoneBookBanner(view) ? <PhoneBookBanner /> : null}
      <AudioRecorder
        ref={home.audioRecorderRef}
        selectedContact={props.selectedContact}
        isLandscape={props.isLandscape}
        keptMemos={props.keptMemos}
        requestMicPermission={props.requestMicPermission}
        refreshMicPermission={home._refreshMicPermission}
        file2ChatMessage={props.file2ChatMessage}
        sendMessage={props.sendMessage}
        sendPeaksMessage={props.sendPeaksMessage}
        sendConsumedMessage={props.sendConsumedMessage}
        postSystemNotification={props.postSystemNotification}
        vibrate={props.vibrate}
        onStateChange={home.onRecorderStateChange}
      />
      <View style={[styles.list, (recording || recordingFile !== null) && styles.composer]}>
        <HomeListArea home={home} />
        {rules.showBanners(view) ? (
          <ContactsListBanners contactsSyncing={props.contactsSyncing} storageUpToDate={props.storageUpToDate} />
        ) : null}
      </View>
      {props.signInAnew && !props.selectedContact ? <PasswordChanged signInAnew={props.signInAnew} /> : null}
      {rules.showNavigationBar(view) ? <Tabs home={home} /> : null}
      {props.conferenceConnecting && props.cancelConnectingConference ? (
        <View pointerEvents="box-none" style={[styles.floating, { bottom: phone.device.os === 'ios' ? 10 : 50 }]}>
          <RoundButton
            icon="phone-hangup"
            label="Cancel conference"
            color="red"
            onPress={props.cancelConnectingConference}
          />
        </View>
      ) : null}
      <ConferenceModal
        show={props.showConferenceModal}
        handleConferenceCall={home.handleConferenceCall}
        targetUri={props.remoteConferenceRoom ?? conferenceTarget(state.targetUri, props.defaultConferenceDomain)}
        myInvitedParties={props.myInvitedParties}
        accountId={props.account?.id ?? ''}
        selectedContact={props.remoteConferenceRoom ? null : props.selectedContact}
        defaultDomain={props.remoteConferenceDomain ?? props.defaultDomain}
        defaultConferenceDomain={props.defaultConferenceDomain}
      />
      <ConfirmActionModal
        visible={state.confirmDialog !== null}
        {...state.confirmDialog}
        onDismiss={home.closeConfirmDialog}
      />
    </View>
  );
}

/** While a code is being read, there is only the way back. */
function Tabs({ home }: { home: ReadyBox }): ReactElement {
  const { props, state, view } = home;
  const { background, textPrimary } = darkMode.getTheme();
  return (
    <View style={{ paddingBottom: props.isFolded ? props.insets.bottom : 0, backgroundColor: background }}>
      {props.showQRCodeScanner ? (
        <Button compact textColor={textPrimary} onPress={props.cancelQRCodeScanner}>
          Cancel
        </Button>
      ) : (
        <ContactsCategoryBar
          items={navigationItems(view)}
          isDeletedMode={isDeletedMode(state.contactsFilter)}
          onPress={home.filterHistory}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, minHeight: 0 },
  list: { flex: 1, minHeight: 0 },
  /** On a low screen, a recorded memo can still be sent. */
  composer: { minHeight: 60 },
  switch: { alignItems: 'center' },
  floating: { position: 'absolute', left: 0, right: 0, alignItems: 'center' },
});

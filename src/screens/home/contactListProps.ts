import type { ContactsListBoxProps } from '../contacts/ContactsListBoxProps';
import { showAudioRecordButton } from './homeRules';
import type { ReadyBox } from './ReadyBox';

/** All that the contact list knows and can do. It hands the whole set on to the chat while a contact is selected. */
export function contactListProps(home: ReadyBox): ContactsListBoxProps {
  const { props, state } = home;
  const { playRecording, recordArmed, recording, recordingFile } = state.recorderState;
  return {
    ...props,
    contacts: props.addressBookContacts,
    contactSource: 'nuvra',
    contactsFilter: state.contactsFilter,
    periodFilter: state.historyPeriodFilter,
    // Keyboards put a blank after a word that they propose.
    targetUri: state.targetUri.trim(),
    setTargetUri: home.handleSearch,
    onLongPressContact: home.handleLongPressContact,

    // Who is to be invited is picked from the list, also while a chat is open.
    chat: state.chat && !props.inviteContacts,
    messagesCategoryFilter: state.messagesCategoryFilter,
    searchString: state.searchString,
    orderBy: 'timestamp',
    sortOrder: 'desc',
    clearMessageSearch: home.clearMessageSearch,
    clearMessageCategoryFilter: home.clearMessageCategoryFilter,
    markAudioMessageDisplayedFunc: props.markAudioMessageDisplayed,

    isAudioRecording: recording || recordArmed,
    audioArmed: recordArmed && !recording,
    recordingFile,
    playRecording,
    canRecordAudio: showAudioRecordButton(home.view),
    recordAudio: home.recordAudio,
    sendAudioFile: home.sendAudioFile,
    stopAudioPlayerFunc: home.stopAudioPlayer,
  };
}

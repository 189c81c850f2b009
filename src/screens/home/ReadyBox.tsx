import type { ReactElement } from 'react';
import { ContactsListBox } from '../contacts/ContactsListBox';
import type { FromHomeScreen } from '../contacts/ContactsListBoxProps';
import type { ReadyBoxProps } from './ReadyBoxProps';

const nothing = (): void => undefined;

const atFirst: FromHomeScreen = {
  targetUri: '',
  setTargetUri: nothing,
  chat: true,
  contacts: [],
  contactSource: 'nuvra',
  contactsFilter: null,
  periodFilter: null,
  onLongPressContact: nothing,
  messagesCategoryFilter: null,
  orderBy: 'timestamp',
  sortOrder: 'desc',
  searchString: '',
  clearMessageSearch: nothing,
  clearMessageCategoryFilter: nothing,
  markAudioMessageDisplayedFunc: nothing,
  isAudioRecording: false,
  audioArmed: false,
  recordingFile: null,
  playRecording: false,
  canRecordAudio: false,
  recordAudio: nothing,
  sendAudioFile: nothing,
  stopAudioPlayerFunc: nothing,
};

/** Until the home screen is built: the contact list alone. */
export const ReadyBox = (props: ReadyBoxProps): ReactElement => (
  <ContactsListBox {...props} {...atFirst} setTargetUri={(_, contact) => props.selectContact(contact ?? null)} />
);

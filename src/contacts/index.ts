import { addressMoves } from './addressMoves';
import { addressRules } from './addressRules';
import { changingContacts } from './changeContact';
import { chatContacts } from './chatContacts';
import { contactDeletion } from './contactDeletion';
import { contactDump } from './contactDump';
import { contactFlags } from './contactFlags';
import { contactHealing } from './contactHealing';
import { contactLookup } from './contactLookup';
import { contactMerge } from './contactMerge';
import { contactRecords } from './contactRecord';
import { contactSelection } from './contactSelection';
import { contactStorage } from './contactStorage';
import { deletedFolder } from './deletedFolder';
import { deletionRecords } from './deletionRecords';
import { filePathRepair } from './filePathRepair';
import { findingContacts } from './findingContacts';
import { graveyard } from './graveyard';
import { hiddenMessages } from './hiddenMessages';
import { loadingContacts } from './loadContacts';
import { phoneBook } from './phoneBook';
import { phoneBookPictures } from './phoneBookPictures';
import { repeatedContacts } from './repeatedContacts';
import { returning } from './returning';
import { revivalByActivity } from './revivalByActivity';
import { savingContacts } from './saveContacts';
import { serverCopies } from './serverCopy';
import { takingAddresses } from './takingAddresses';
import { userEdits } from './userEdits';

export const contactOperations = [
  addressMoves,
  addressRules,
  changingContacts,
  chatContacts,
  contactDeletion,
  contactDump,
  contactFlags,
  contactHealing,
  contactLookup,
  contactMerge,
  contactRecords,
  contactSelection,
  contactStorage,
  deletedFolder,
  deletionRecords,
  filePathRepair,
  findingContacts,
  graveyard,
  hiddenMessages,
  loadingContacts,
  phoneBook,
  phoneBookPictures,
  repeatedContacts,
  returning,
  revivalByActivity,
  savingContacts,
  serverCopies,
  takingAddresses,
  userEdits,
] as const;

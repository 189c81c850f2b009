import type { Contact } from './contact';

type Marks = Partial<Pick<Contact, 'deletedTimestamp' | 'storagePurged'>>;

/** In the Deleted folder. Another device may only have purged the conversation. */
export const isDeletedContact = ({ deletedTimestamp, storagePurged }: Marks): boolean =>
  Boolean(deletedTimestamp || storagePurged);

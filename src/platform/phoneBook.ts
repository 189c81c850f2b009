export interface PhoneBookCard {
  recordID: string;
  givenName: string;
  familyName: string;
  company: string;
  hasThumbnail: boolean;
  thumbnailPath: string;
  phoneNumbers: { label: string; number: string }[];
  emailAddresses: { label: string; email: string }[];
}

export interface PhoneBook {
  permission(): Promise<'authorized' | 'denied' | 'undefined'>;
  requestPermission(): Promise<'authorized' | 'denied' | 'undefined'>;
  all(): Promise<PhoneBookCard[]>;
  /** The phone's own form for a new card, filled in as far as this goes. Ends when the user leaves it. */
  newContact(card: Partial<Pick<PhoneBookCard, 'givenName' | 'familyName' | 'emailAddresses'>>): Promise<void>;
  /** iOS: shows a card over the app. Ends when the user leaves it. */
  openContact(card: Pick<PhoneBookCard, 'recordID'>): Promise<void>;
}

import type { PictureChange } from '../../nuvrartc/types';

/** As much of a contact as its picture needs. */
export interface AvatarContact {
  id: string;
  /** In the server's address book; may be empty. */
  remote_id: string;
  name: string;
  uri: string;
  /** The phone book's photo. */
  photo: string;
}

/** Somebody who has two pictures. */
export interface AvatarConflictItem {
  /** On the server. */
  contactId: string;
  localId: string;
  name: string;
  detail: string;
  serverPhoto: string | null;
  serverDevice: string;
  serverTime: number | null;
  localPhoto: string | null;
  localTime: number | null;
  localSource: 'phonebook' | 'editor';
  default: Side;
}
export type Side = 'server' | 'local';
/** By the contact's id on the server. */
export type AvatarChoice = Readonly<Record<string, Side>>;

/** How the store reaches the rest of the app. */
export interface AvatarHooks {
  /** Whether it went out; what became of it comes back as an event. */
  sendAvatar(serverId: string, picture: PictureChange): Promise<boolean>;
  /** Fetches the address book again, and with it the pictures. */
  refetch(reason: string): void;
  contacts(): readonly AvatarContact[];
  notifyUser(title: string, body: string): void;
  /** Whether the user can be asked something now. */
  canAsk(): boolean;
  /** In base64; null for what can't be read. */
  readPhoto(photo: string): Promise<string | null>;
  encodePhoto(base64: string): string;
  /** The phone book was read, and its photos are with the contacts. */
  phonebookReady(): boolean;
  askConflicts(items: readonly AvatarConflictItem[]): Promise<AvatarChoice>;
}

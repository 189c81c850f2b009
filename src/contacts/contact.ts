import type { ZrtpContactRecord } from '../media_security/contactRecord';

/** Preferences for one contact that stay on this phone. */
export interface LocalProperties {
  autoanswer?: boolean;
  /** The user has chosen the contact's name: others may call themselves anything. */
  named?: boolean;
  caregiver?: boolean;
  videoCallPrefs?: { last_camera?: string; video_swapped?: boolean; show_mirror?: boolean };
  shareLocationPrefs?: Record<string, unknown>;
  encryptionMode?: string;
  preferredVideoCodec?: string;
  preferredAudioCodec?: string;
  enableAudioRecording?: boolean;
  zrtp?: ZrtpContactRecord;
  serverDeletePending?: boolean;
  serverRestorePending?: boolean;
  serverDeleted?: boolean;
  /** The user has neither saved them nor called or written to them. */
  isStranger?: boolean;
  [key: string]: unknown;
}

/**
 * One correspondent of the signed-in account: a person under all their addresses, a number, or a conference room. Many
 * hold the same record, and change its fields; its lists are replaced, so that a change can be seen.
 */
export interface Contact {
  id: string;
  /** The linked contact in the server's address book, or empty. */
  remote_id?: string;
  uri: string;
  uris: readonly string[];
  name: string;
  organization: string;
  email: string;
  photo?: string | null;
  publicKey?: string | null;
  direction?: string;
  tags: readonly string[];
  participants: readonly string[];
  /** Ids of unread messages and of missed calls not yet seen. */
  unread: readonly string[];
  lastCallId?: string | null;
  lastCallMedia: readonly string[];
  /** Of the last call that this phone had; the list names each kind once. Gone with the app. */
  lastCallMediaType?: 'audio' | 'video';
  /** Seconds. */
  lastCallDuration?: number;
  lastCallTimestamp: Date | null;
  lastMessage?: string | null;
  lastMessageId?: string | null;
  /** Last activity; lists sort by it. */
  timestamp: Date;
  properties: { ab_id?: string; [key: string]: unknown };
  localProperties?: LocalProperties;
  conference: boolean;
  /** Removed for good, and kept so that the address does not come back by itself. */
  deleted?: boolean;
  /** When the contact went to the Deleted folder, in ISO form. */
  deletedTimestamp: string | null;
  storagePurged?: string | null;
  /** Bytes. */
  storage: number;
  prettyStorage: string | null;
  messagesMetadata: MessagesMetadata;
  locationData: Record<string, unknown>;
}

/** What was said about a message after it was sent: a caption, a rotation, an answer. */
export interface MessageMetadata {
  messageId: string;
  metadataId: string;
  action: string;
  value: unknown;
  timestamp: Date | string | number;
  uri?: string;
  author?: string;
}

/** By message id, one record for each action. */
export type MessagesMetadata = Record<string, MessageMetadata[]>;

/** What a message is: the names by which the phones and the server know it. */
export const FILE = 'application/nuvra-file-transfer';
export const LOCATION = 'application/nuvra-location-sharing';
export const METADATA = 'application/nuvra-message-metadata';
export const PRIVATE_KEY = 'text/pgp-private-key';
export const PUBLIC_KEY = 'text/pgp-public-key';
/** Another phone of the user has taken the private key over. */
export const KEY_IMPORTED = 'text/pgp-public-key-imported';
/** Tells that a message has arrived, or was read. */
export const RECEIPT = 'message/imdn';
/** A peer asks to share places, to meet, or to join a room. */
export const REQUEST = 'application/nuvra-request';

// Between the devices of one user, and from the server.
export const ACCOUNT_DELETE_REQUEST = 'application/nuvra-account-delete-request';
export const ADDRESSBOOK_UPDATE = 'application/nuvra-addressbook-update';
export const API_TOKEN = 'application/nuvra-api-token';
/** One device of the user asks the others to delete a selection of messages. */
export const BULK_DELETE = 'application/nuvra-messages-bulk-delete';
export const CALL_RECORD = 'application/tesmo-call-detail-record';
export const CONTACT_UPDATE = 'application/nuvra-contact-update';
export const CONVERSATION_READ = 'application/nuvra-conversation-read';
export const CONVERSATION_REMOVE = 'application/nuvra-conversation-remove';
export const DATA_EXPORT = 'application/nuvra-data-export';
export const FILES_PURGE = 'application/nuvra-files-purge';
/** The server passes it on to the user's devices as `FILES_PURGE`. */
export const FILES_PURGE_REQUEST = 'application/nuvra-api-files-purge';
export const MESSAGE_REMOVE = 'application/nuvra-message-remove';
export const STORAGE_CHANGED = 'application/nuvra-storage-changed';

// Between the two sides of a call.
export const CAPABILITIES = 'application/nuvra-capabilities';
export const MEDIA_LOST = 'application/nuvra-media-lost';
export const POINTER = 'application/nuvra-pointer';
export const POINTER_ACK = 'application/nuvra-pointer-ack';
export const POINTER_VISIBILITY = 'application/nuvra-pointer-visibility';
export const SCREEN_SHARING = 'application/nuvra-screen-sharing';
export const ZRTP_NEGOTIATION = 'application/nuvra-zrtp-negotiation';

export const isText = (contentType: string): boolean => contentType === 'text/plain' || contentType === 'text/html';

/** From the server, about the account's storage. */
export const isControlType = (contentType: string): boolean =>
  contentType === STORAGE_CHANGED || contentType === API_TOKEN;

const neverShown = new Set([CONVERSATION_READ, CONVERSATION_REMOVE, MESSAGE_REMOVE, RECEIPT, ZRTP_NEGOTIATION]);
const neverNews = new Set([PUBLIC_KEY, PRIVATE_KEY, KEY_IMPORTED, CONTACT_UPDATE, METADATA]);

/** Whether a message may become a bubble. The server also sends a text for every file, for clients that know no files. */
export function isMessageAllowed(contentType: string, body: string): boolean {
  const standsForFile =
    contentType === 'text/plain' &&
    body.includes('File transfer available at') &&
    body.includes('/webrtcgateway/filetransfer/');
  return !standsForFile && !neverShown.has(contentType);
}

/** Whether a message moves its conversation to the top of the list. */
export const contentBumpsRecency = (contentType: string): boolean =>
  !neverShown.has(contentType) && !neverNews.has(contentType);

import type { Nuvra } from '../core/Nuvra';
import type { Message } from '../nuvrartc/types';

export const FILE = 'application/nuvra-file-transfer';
export const LOCATION = 'application/nuvra-location-sharing';
export const METADATA = 'application/nuvra-message-metadata';
export const PRIVATE_KEY = 'text/pgp-private-key';
export const PUBLIC_KEY = 'text/pgp-public-key';

export const isText = (contentType: string): boolean => contentType === 'text/plain' || contentType === 'text/html';

type Handler = (root: Nuvra, message: Message, body: string) => unknown;
type Handlers = ReadonlyMap<string, Handler>;

const ignored: Handler = () => undefined;

/** The user's devices ask this of each other. From anybody else it would be an attack, and nothing happens. */
const fromOwnDevices =
  (handle: Handler): Handler =>
  (root, message, body) =>
    root._isOwnAddress(message.sender.uri) && handle(root, message, body);

const removalRequests = (origin: string): [string, Handler][] => [
  [
    'application/nuvra-messages-bulk-delete',
    fromOwnDevices((root, { id }, body) => root.applyMessagesBulkDelete(body, origin, id)),
  ],
  ['application/nuvra-files-purge', fromOwnDevices((root, { id }, body) => root.applyFilesPurge(body, origin, id))],
];

/** Of what others send to the account: whatever never becomes a message of a conversation. */
export const receivedTypes: Handlers = new Map<string, Handler>([
  ...removalRequests('live'),
  ['application/nuvra-contact-update', ignored],
  [PUBLIC_KEY, (root, { sender }, body) => root.savePublicKey(sender.uri, body, { unsolicited: true })],
]);

/** The same, once the body is readable. */
export const readableTypes: Handlers = new Map<string, Handler>([
  ['application/nuvra-conversation-remove', ignored],
  ['application/nuvra-conversation-read', ignored],
  ['application/nuvra-message-remove', ignored],
  ['message/imdn', ignored],
  ['application/tesmo-call-detail-record', (root, message) => root._handleCallDetailRecord(message)],
  [
    'application/nuvra-request',
    (root, { id, sender }, body) => root._handleNuvraRequest(sender.uri, body, { messageId: id }),
  ],
]);

/** Of what another device of the user has sent: whatever needs no place in a conversation here. */
export const ownDeviceTypes: Handlers = new Map<string, Handler>([
  ['application/nuvra-zrtp-negotiation', ignored],
  ['application/nuvra-data-export', (root, message) => root.handleDataExportAnnouncement(message)],
  ['application/nuvra-addressbook-update', (root, message) => root.handleAddressbookNotify(message)],
  ...removalRequests('live (carbon)'),
  ['application/nuvra-api-files-purge', ignored],
  ['application/nuvra-account-delete-request', ignored],
  ['application/nuvra-contact-update', ignored],
  [PUBLIC_KEY, ignored],
  [
    'text/pgp-public-key-imported',
    (root) => {
      root.hideExportPrivateKeyModal();
      root.hideImportPrivateKeyModal();
    },
  ],
  ['message/imdn', ignored],
]);

/** From the server, about the account's storage. */
export const isControlType = (contentType: string): boolean =>
  contentType === 'application/nuvra-storage-changed' || contentType === 'application/nuvra-api-token';

const neverShown = new Set([
  'application/nuvra-conversation-read',
  'application/nuvra-conversation-remove',
  'application/nuvra-message-remove',
  'message/imdn',
  'application/nuvra-zrtp-negotiation',
]);
const neverNews = new Set([
  PUBLIC_KEY,
  PRIVATE_KEY,
  'text/pgp-public-key-imported',
  'application/nuvra-contact-update',
  METADATA,
]);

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

import type { Nuvra } from '../core/Nuvra';
import {
  ACCOUNT_DELETE_REQUEST,
  ADDRESSBOOK_UPDATE,
  BULK_DELETE,
  CALL_RECORD,
  CONTACT_UPDATE,
  CONVERSATION_READ,
  CONVERSATION_REMOVE,
  DATA_EXPORT,
  FILES_PURGE,
  FILES_PURGE_REQUEST,
  KEY_IMPORTED,
  MESSAGE_REMOVE,
  PUBLIC_KEY,
  RECEIPT,
  REQUEST,
  ZRTP_NEGOTIATION,
} from '../foundation/contentTypes';
import type { Message } from '../nuvrartc/types';

type Handler = (root: Nuvra, message: Message, body: string) => unknown;
type Handlers = ReadonlyMap<string, Handler>;

const ignored: Handler = () => undefined;

/** The user's devices ask this of each other. From anybody else it would be an attack, and nothing happens. */
const fromOwnDevices =
  (handle: Handler): Handler =>
  (root, message, body) =>
    root._isOwnAddress(message.sender.uri) && handle(root, message, body);

const removalRequests = (origin: string): [string, Handler][] => [
  [BULK_DELETE, fromOwnDevices((root, { id }, body) => root.applyMessagesBulkDelete(body, origin, id))],
  [FILES_PURGE, fromOwnDevices((root, { id }, body) => root.applyFilesPurge(body, origin, id))],
];

/** Of what others send to the account: whatever never becomes a message of a conversation. */
export const receivedTypes: Handlers = new Map<string, Handler>([
  ...removalRequests('live'),
  [CONTACT_UPDATE, ignored],
  [PUBLIC_KEY, (root, { sender }, body) => root.savePublicKey(sender.uri, body, { unsolicited: true })],
]);

/** The same, once the body is readable. */
export const readableTypes: Handlers = new Map<string, Handler>([
  [CONVERSATION_REMOVE, ignored],
  [CONVERSATION_READ, ignored],
  [MESSAGE_REMOVE, ignored],
  [RECEIPT, ignored],
  [CALL_RECORD, (root, message) => root._handleCallDetailRecord(message)],
  [REQUEST, (root, { id, sender }, body) => root._handleNuvraRequest(sender.uri, body, { messageId: id })],
]);

/** Of what another device of the user has sent: whatever needs no place in a conversation here. */
export const ownDeviceTypes: Handlers = new Map<string, Handler>([
  [ZRTP_NEGOTIATION, ignored],
  [DATA_EXPORT, (root, message) => root.handleDataExportAnnouncement(message)],
  [ADDRESSBOOK_UPDATE, (root, message) => root.handleAddressbookNotify(message)],
  ...removalRequests('live (carbon)'),
  [FILES_PURGE_REQUEST, ignored],
  [ACCOUNT_DELETE_REQUEST, ignored],
  [CONTACT_UPDATE, ignored],
  [PUBLIC_KEY, ignored],
  [
    KEY_IMPORTED,
    (root) => {
      root.hideExportPrivateKeyModal();
      root.hideImportPrivateKeyModal();
    },
  ],
  [RECEIPT, ignored],
]);

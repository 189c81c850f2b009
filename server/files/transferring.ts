import type { IncomingMessage } from 'node:http';
import type { WireMessage } from '../../src/nuvrartc/wire';
import type { Accounts } from '../accounts/Accounts';
import { type Endpoint, HttpError, json, type Reply } from '../http/visit';
import type { Messages } from '../messages/Messages';
import type { Post } from '../messages/Post';
import type { Store } from '../store/Store';
import { MAX_FILE_BYTES, type SavedBytes, type StoredFiles, type Transfer } from './StoredFiles';
import type { TransferTokens } from './TransferTokens';

interface Rooms {
  store: Store;
  accounts: Accounts;
  messages: Messages;
  post: Post;
  tokens: TransferTokens;
  files: StoredFiles;
  /** Where the server is, for the address that the receiver gets. */
  url: () => string;
}

/**
 * "/filetransfer/SENDER/RECEIVER/TRANSFERID/FILENAME": the sender posts the bytes, and whoever knows the id gets them.
 * "/filetransfer/cancel/TRANSFERID": the sender takes them back.
 */
export const transferring =
  (rooms: Rooms): Endpoint =>
  async ({ method, segments, request }) => {
    if (segments.length === 2 && segments[0] === 'cancel' && method === 'POST') {
      rooms.files.drop(senderOf(request, rooms.tokens), segments[1]!);
      return json({});
    }
    const transfer = transferOf(segments);
    if (method === 'GET') return send(transfer, rooms.files);
    if (method !== 'POST') throw new HttpError(405, 'Only GET and POST');
    checkRights(transfer, request, rooms);
    await receive(transfer, request, rooms);
    return json({});
  };

function transferOf([sender, receiver, id, filename, ...more]: string[]): Transfer {
  if (!sender || !receiver || !id || !filename || more.length > 0) throw new HttpError(404, 'Not found');
  return { sender: sender.toLowerCase(), receiver: receiver.toLowerCase(), id, filename };
}

async function send(transfer: Transfer, files: StoredFiles): Promise<Reply> {
  const file = await files.open(transfer);
  if (!file) throw new HttpError(404, 'No such file');
  return {
    // As what the file presents itself is the sender's word: nobody's browser shall run it.
    headers: {
      'Content-Type': 'application/octet-stream',
      'Content-Disposition': 'attachment',
      'Content-Length': file.size,
    },
    body: file.content.createReadStream(),
  };
}

function senderOf(request: IncomingMessage, tokens: TransferTokens): string {
  const [, token = ''] = /^Bearer (.+)$/i.exec(request.headers.authorization ?? '') ?? [];
  const account = tokens.accountOf(token);
  if (!account) throw new HttpError(401, 'Not signed in', { 'WWW-Authenticate': 'Bearer' });
  return account;
}

function checkRights({ sender, receiver }: Transfer, request: IncomingMessage, { tokens, accounts }: Rooms): void {
  if (senderOf(request, tokens) !== sender) throw new HttpError(403, "Not the sender's login");
  if (!accounts.find(receiver)) throw new HttpError(404, 'No such receiver');
  if (Number(request.headers['content-length']) > MAX_FILE_BYTES) throw new HttpError(413, 'File too large');
}

async function receive(transfer: Transfer, request: IncomingMessage, rooms: Rooms): Promise<void> {
  await rooms.files.save(request, (saved) =>
    rooms.store.atomically(() => {
      // Sent again, because the sender missed the answer to its first try.
      if (rooms.files.has(transfer)) return false;
      const until = rooms.files.keep(transfer, saved);
      const message = announcement(transfer, saved, until, request.headers['content-type'], rooms);
      rooms.messages.file(message);
      // To all the sender's devices: the uploading one learns from it what the server made of the file.
      rooms.post.deliver(message);
      return true;
    }),
  );
}

function announcement(
  transfer: Transfer,
  { size, hash }: SavedBytes,
  until: Date,
  filetype = 'application/octet-stream',
  { accounts, url }: Rooms,
): WireMessage {
  const { sender, receiver, id, filename } = transfer;
  const timestamp = new Date().toISOString();
  const path = [sender, receiver, id, filename].map(encodeURIComponent).join('/');
  const content = {
    transfer_id: id,
    filename,
    filesize: size,
    filetype,
    url: `${url()}/filetransfer/${path}`,
    sender: { uri: sender },
    receiver: { uri: receiver },
    timestamp,
    until: until.toISOString(),
    hash,
  };
  return {
    message_id: id,
    content_type: 'application/nuvra-file-transfer',
    content: JSON.stringify(content),
    sender: { uri: sender, display_name: accounts.find(sender)?.display_name ?? '' },
    receiver,
    timestamp,
    type: 'normal',
    disposition_notification: ['positive-delivery', 'display'],
  };
}

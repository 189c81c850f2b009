import type { ChatMessage } from '../../foundation/chatMessage';
import { isText } from '../../foundation/contentTypes';
import { timestampedLog } from '../../foundation/log';
import { nuvra2ChatMessage } from '../../foundation/messageConverters';
import { afterNewest, readIncoming } from '../../messaging/incomingMessages';
import { readOwnCopy } from '../../messaging/ownCopies';
import { idThere } from '../../messaging/takenIds';
import type { Message } from '../../nuvrartc/types';
import { phone } from '../../platform/phone';
import { clockTime } from './clockTime';
import type { VisitHost } from './VisitHost';

/** What is said in a room while the user is there, whatever they look at: each message once, by its id. */
export class RoomChat {
  /** Newest first. */
  messages: readonly ChatMessage[] = [];
  unread = 0;
  /** What was said before the oldest of them. */
  earlier: 'none' | 'stored' | 'coming' = 'none';
  private isRead = false;

  constructor(
    private readonly room: string,
    private readonly host: VisitHost,
    private readonly changed: () => void,
  ) {}

  /** What was said there before, also in earlier conferences. */
  async load(): Promise<void> {
    this.put(await this.read(1));
  }

  async loadEarlier(): Promise<void> {
    if (this.earlier !== 'stored') return;
    this.earlier = 'coming';
    this.changed();
    // What was said meanwhile has moved the pages.
    const found = await this.read(Math.ceil(this.messages.length / this.host.state.messageLimit) + 1);
    const known = new Set(this.messages.map(({ _id }) => _id));
    this.put(found.filter(({ _id }) => !known.has(_id)));
  }

  /** While the user reads, nothing is unread. */
  setRead(isRead: boolean): void {
    this.isRead = isRead;
    if (!isRead || this.unread === 0) return;
    this.unread = 0;
    this.changed();
  }

  hear(message: Message<string | null>): void {
    if (message.type === 'status' || message.content?.startsWith('?OTR') || isGreeting(message)) return;
    if (this.messages.some(({ _id }) => idThere(_id, this.room) === message.id)) return; // a room that is entered again says it all again
    const isOwn = message.sender.uri === this.host.state.accountId; // from another device of the user
    const heard = this.bubbleOf(message, isOwn);
    if (!heard) return timestampedLog('[conference]', message.id, 'is nothing to say in a room:', message.contentType);
    // What somebody has said during a lost line comes in one go, and then all of it has the same time.
    const before = this.messages.find(({ system, user }) => !system && user._id === heard.user._id);
    heard.createdAt = afterNewest(before?.createdAt, heard.createdAt);
    void this.host.saveConferenceMessage(this.room, heard);
    if (!isOwn) this.countUnread();
    this.put([heard]);
  }

  /** Null for what nobody says in a room: of files, for one, the room itself tells. */
  private bubbleOf(message: Message<string | null>, isOwn: boolean): ChatMessage | null {
    const { accountId } = this.host.state;
    if (!isText(message.contentType) && !message.contentType.startsWith('image/')) return null;
    const said = { ...message, receiver: this.room };
    if (isOwn) {
      const copy = readOwnCopy(said, null, accountId);
      return copy && nuvra2ChatMessage(copy.message, copy.content, 'outgoing');
    }
    const incoming = readIncoming(said, null, accountId);
    return incoming?.isShown ? nuvra2ChatMessage(incoming) : null;
  }

  /** What the user writes. */
  say(text: string): void {
    const id = phone.crypto.uuid();
    const message: ChatMessage = {
      _id: id,
      key: id,
      createdAt: new Date(),
      text,
      contentType: 'text/plain',
      direction: 'outgoing',
      metadata: {},
      user: {},
    };
    // It also gets the id that the room knows it by. Screens compare messages by their object.
    this.host.sendConferenceMessage(message, () => this.put([{ ...message }]));
    this.put([message]);
  }

  /** A line about what happens in the room. Kept with its messages, unless it is only for now. */
  note(text: string, isKept = true): void {
    const createdAt = new Date();
    const note: ChatMessage = {
      _id: phone.crypto.uuid(),
      key: phone.crypto.uuid(),
      createdAt,
      system: true,
      text: `${text} at ${clockTime(createdAt)}`,
      contentType: 'text/plain',
      direction: 'incoming',
      metadata: {},
      user: {},
    };
    if (isKept) void this.host.saveConferenceMessage(this.room, note);
    this.put([note]);
  }

  countUnread(): void {
    if (!this.isRead) this.unread += 1;
  }

  /** Adds those that are new, and puts the others in place of what was there. */
  put(messages: readonly ChatMessage[]): void {
    const known = new Map(this.messages.map((message) => [message._id, message]));
    for (const message of messages) known.set(message._id, message);
    this.messages = [...known.values()].sort(newestFirst);
    this.changed();
  }

  remove(id: string): void {
    this.messages = this.messages.filter(({ _id }) => _id !== id);
    this.changed();
  }

  private async read(pages: number): Promise<ChatMessage[]> {
    const found = await this.host.getMessages(this.room, { pages });
    this.earlier = found.length < pages * this.host.state.messageLimit ? 'none' : 'stored';
    return found;
  }
}

const newestFirst = (one: ChatMessage, other: ChatMessage): number =>
  other.createdAt.getTime() - one.createdAt.getTime() || (other._id > one._id ? 1 : -1);

/** The room itself welcomes whoever comes: nobody needs to read that. */
const isGreeting = ({ content, sender }: Message<string | null>): boolean =>
  sender.uri.includes('@conference.') && content.includes('Welcome!');

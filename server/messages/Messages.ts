import type { Disposition } from '../../src/nuvrartc/types';
import type { WireMessage, SentState } from '../../src/nuvrartc/wire';
import type { Stamps } from '../store/Stamps';
import type { Store } from '../store/Store';
import { expiryOf } from './expiry';

const KNOWN_FOR_MS = 30 * 24 * 60 * 60 * 1000;

export interface KnownMessage {
  stamp: number;
  id: string;
  sender: string;
  receiver: string;
  state: SentState;
}

/** To their own address users also send recordings of calls, and what their devices tell each other: those are no notes. */
const IS_NOTE = `body ->> 'content_type' in ('text/plain', 'text/html', 'application/nuvra-file-transfer')
  and body not like '%/nuvra-c%-recording-%'`;

const KNOWN = 'stamp, id, sender, receiver, state';

/** All messages by their sender and id, and whose journals hold them. */
export class Messages {
  constructor(
    private readonly store: Store,
    private readonly stamps: Stamps,
  ) {}

  find(sender: string, id: string): KnownMessage | null {
    return this.store.find<KnownMessage>(`select ${KNOWN} from messages where id = ? and sender = ?`, id, sender);
  }

  /** Enters the message in both sides' journals. */
  file(message: WireMessage): void {
    const stamp = this.remember(message, 'accepted', JSON.stringify(message));
    this.hold(message.sender.uri, stamp, message.receiver);
    if (message.receiver !== message.sender.uri) this.hold(message.receiver, stamp, message.sender.uri);
  }

  /** Keeps in mind what became of the message, and nothing of what it says. */
  note(message: WireMessage, state: SentState): void {
    this.remember(message, state, '');
  }

  /** Enters it in one journal only. Without a peer it belongs to no conversation, and stays when one is removed. */
  fileFor(account: string, message: WireMessage, peer = ''): void {
    this.hold(account, this.remember(message, 'accepted', JSON.stringify(message)), peer);
  }

  /** Takes the message out of one account's journal. With a sender, what others have sent under the same id stays. */
  drop(account: string, id: string, peer: string, sender: string | null = null): void {
    this.store.run(
      `delete from journal where account = ?1 and peer = ?2
       and stamp in (select stamp from messages where id = ?3 and (?4 is null or sender = ?4))`,
      account,
      peer,
      id,
      sender,
    );
  }

  /** `time` is when the user asked for it, maybe offline: what was sent later stays. */
  dropConversation(account: string, peer: string, time: string): void {
    this.store.run(
      `delete from journal where account = ?1 and peer = ?2
       and (select sent_at <= ?3 and (?1 <> ?2 or ${IS_NOTE}) from messages where messages.stamp = journal.stamp)`,
      account,
      peer,
      Date.parse(time),
    );
  }

  report({ stamp }: KnownMessage, state: Disposition): number {
    const reported = this.stamps.next();
    this.store.run('update messages set state = ?, reported = ? where stamp = ?', state, reported, stamp);
    return reported;
  }

  /** What receivers reported while the device was away, oldest first. */
  unheardReports(account: string, deviceId: string): (KnownMessage & { reported: number })[] {
    return this.store.list(
      `select ${KNOWN}, reported from messages join devices on devices.account = sender and devices.device_id = ?
       where sender = ? and reported > heard order by reported`,
      deviceId,
      account,
    );
  }

  /** Forgets ended location shares, and what nobody holds once its sender can't be trying to send it any more. */
  tidyUp(): void {
    const now = Date.now();
    this.store.run('delete from journal where stamp in (select stamp from messages where expires <= ?)', now);
    this.store.run(
      'delete from messages where stamp < ? and not exists (select 1 from journal where stamp = messages.stamp)',
      (now - KNOWN_FOR_MS) * 1000,
    );
  }

  private remember(message: WireMessage, state: SentState, body: string): number {
    const stamp = this.stamps.next();
    this.store.run(
      `insert into messages (stamp, id, sender, receiver, sent_at, state, expires, body)
       values (?, ?, ?, ?, ?, ?, ?, ?)`,
      stamp,
      message.message_id,
      message.sender.uri,
      message.receiver,
      Date.parse(message.timestamp),
      state,
      expiryOf(message),
      body,
    );
    return stamp;
  }

  private hold(account: string, stamp: number, peer: string): void {
    this.store.run('insert into journal (account, stamp, peer) values (?, ?, ?)', account, stamp, peer);
  }
}

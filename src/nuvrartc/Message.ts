import { isTooDeep, parseOutsideJson } from '../foundation/outsideJson';
import { sanitizeHtml } from '../foundation/safeHtml';
import { phone } from '../platform/phone';
import { Emitter } from './Emitter';
import type { Identity } from './Identity';
import type { Disposition, MessageEvents, MessageState, Message as MessageType } from './types';

/** A message as it came over the wire, or as its sender put it together. */
export interface MessageRecord<Receiver extends string | null> {
  message_id?: string;
  /** Only on the wire: what arrives as HTML is cleaned, what the user sends is left alone. */
  content_type?: string;
  contentType?: string;
  content: string;
  /** Who receives it; a room's own messages name nobody. */
  account?: Receiver;
  type?: string;
  disposition_notification?: string[];
  disposition?: string[];
  timestamp: Date | string | number;
  metadata?: unknown;
}

export class Message<Receiver extends string | null = string>
  extends Emitter<MessageEvents>
  implements MessageType<Receiver>
{
  readonly id: string;
  readonly contentType: string;
  readonly content: string;
  readonly sender: Identity;
  readonly receiver: Receiver;
  readonly timestamp: Date;
  readonly type: string;
  readonly dispositionNotification: string[];
  readonly metadata: unknown;
  readonly metadataString: string | null;
  state: MessageState | null;
  dispositionState: Disposition | null = null;

  constructor(record: MessageRecord<Receiver>, sender: Identity, state: MessageState | null = null) {
    super();
    this.id = record.message_id ?? phone.crypto.uuid();
    if (!isId.test(this.id)) this.id = derivedId(record, sender);
    this.contentType = record.content_type ?? record.contentType ?? 'text/plain';
    this.content = record.content_type === 'text/html' ? sanitizeHtml(record.content) : record.content;
    this.sender = sender;
    this.receiver = (record.account ?? null) as Receiver;
    this.timestamp = new Date(record.timestamp);
    this.type = record.type ?? 'normal';
    this.dispositionNotification = record.disposition_notification ?? record.disposition ?? [];
    const { metadata } = record;
    this.metadataString = typeof metadata === 'string' && !isTooDeep(metadata) ? metadata : null;
    this.metadata = parsedOrText(this.metadataString);
    this.state = state;
  }

  _setState(state: MessageState): void {
    const old = this.state;
    this.state = state;
    this.emit('stateChanged', old, state);
  }

  _setDispositionState(state: Disposition): void {
    const old = this.dispositionState;
    this.dispositionState = state;
    this.emit('dispositionStateChanged', old, state);
  }

  toJSON(): Record<string, unknown> {
    return {
      id: this.id,
      content: this.content,
      contentType: this.contentType,
      dispositionNotification: this.dispositionNotification,
      dispositionState: this.dispositionState,
      sender: { uri: this.sender.uri, displayName: this.sender.displayName },
      receiver: this.receiver,
      timestamp: this.timestamp,
      type: this.type,
      state: this.state,
      metadata: this.metadata,
    };
  }
}

/** The app marks ids with control characters: nobody else does. */
const isId = /^\P{Cc}+$/u;

/** Whoever names no id gets the same one each time that the message comes, over either road. */
function derivedId({ content, timestamp }: MessageRecord<string | null>, { uri }: Identity): string {
  return phone.crypto.sha256(JSON.stringify([uri, new Date(timestamp).getTime(), content])).slice(0, 32);
}

/** The record that `metadataString` holds, or that text itself when it is no JSON. */
export function parsedOrText(text: string | null): unknown {
  if (text === null) return null;
  const record = parseOutsideJson(text);
  return record === undefined ? text : record;
}

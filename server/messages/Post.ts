import type { WireMessage } from '../../src/nuvrartc/wire';
import type { Device, Switchboard } from '../connections/Switchboard';
import type { Disturbances } from '../controls/Disturbances';
import { messagePush } from '../push/messagePush';
import type { Pushes } from '../push/Pushes';

/** The only messages to the own address that the own other devices take as received, not as sent by a sibling. */
const RECORD_OF_A_CALL = 'application/tesmo-call-detail-record';

/** Brings messages to the devices that are connected now, and wakes phones; all others find them in their journals. */
export class Post {
  constructor(
    private readonly switchboard: Switchboard,
    private readonly disturbances: Disturbances,
    private readonly pushes: Pushes,
  ) {}

  deliver(message: WireMessage, from?: Device): void {
    const sender = message.sender.uri;
    const isRecord = message.content_type === RECORD_OF_A_CALL;
    if (message.receiver !== sender || isRecord) this.bring(message, from);
    if (message.receiver !== sender || !isRecord) {
      this.switchboard.tell(sender, 'outgoing-message', { message: { ...message, state: 'accepted' } }, from);
    }
  }

  /** As a received message, whoever the sender is. */
  bring(message: WireMessage, from?: Device): void {
    this.disturbances.passMessage('delivery', { sender: message.sender.uri, content_type: message.content_type }, () =>
      this.switchboard.tell(message.receiver, 'incoming-message', { message }, from),
    );
    const push = messagePush(message);
    if (!push) return;
    const connected = push.onlyAsleep ? this.switchboard.devicesOf(message.receiver).map(({ id }) => id) : [];
    this.pushes.bringMessage(message.receiver, push.data, connected);
  }
}

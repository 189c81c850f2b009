/*
 * Takes reports from receivers on how far a message got, stores the new state and tells the
 * sender's devices. Those that were away get the missed reports when they come back. In both cases
 * the number of the latest report is noted for a device only once its line says that it was heard,
 * so a lost one is sent again.
 */
import type { Disposition } from '../../src/nuvrartc/types';
import { writeEvent, type SentState } from '../../src/nuvrartc/wire';
import { Refused, type Requests } from '../connections/requests';
import type { Device, Switchboard } from '../connections/Switchboard';
import type { Messages } from '../messages/Messages';
import type { Devices } from '../registration/Devices';

/** A report changes nothing any more once the message is in one of these states. */
const tooLate: Record<Disposition, SentState[]> = {
  error: ['error', 'delivered', 'displayed'],
  delivered: ['delivered', 'displayed'],
  displayed: ['displayed'],
};

export class Reports {
  constructor(
    private readonly devices: Devices,
    private readonly messages: Messages,
    private readonly switchboard: Switchboard,
  ) {}

  readonly requests: Pick<Requests, 'account-send-disposition-notification'> = {
    'account-send-disposition-notification': ({ receiver: sender, message_id, state }, device, afterwards) => {
      // A report travels back to the message's sender, so its `receiver` is the account to search
      // under.
      const message = this.messages.find(sender, message_id);
      // A message for somebody else gets the same answer as none at all.
      if (message?.receiver !== device.account) throw new Refused('404 No such message');
      // A late report succeeds without effect: "delivered" after "displayed" changes nothing,
      // while "delivered" after "error" still counts.
      if (tooLate[state].includes(message.state)) return {};
      const reported = this.messages.report(message, state);
      afterwards(() => {
        this.switchboard.tell(sender, 'message-state-changed', { message_id, state });
        for (const listener of this.switchboard.devicesOf(sender)) this.noteHeard(listener, reported);
      });
      return {};
    },
  };

  /** Tells a device that came back what was reported while it was away. */
  catchUp(device: Device): void {
    const reports = this.messages.unheardReports(device.account, device.id);
    for (const { id: message_id, state } of reports) {
      device.line.send(writeEvent('message-state-changed', { account: device.account, message_id, state }));
    }
    // Noting the last one stands for all before it, which needs the list in the order of
    // `reported`.
    const latest = reports.at(-1);
    if (latest) this.noteHeard(device, latest.reported);
  }

  private noteHeard(device: Device, reported: number): void {
    device.line.whenHeard(device.account, () => this.devices.noteHeard(device, reported));
  }
}

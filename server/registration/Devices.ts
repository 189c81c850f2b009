import type { Device } from '../connections/Switchboard';
import type { Stamps } from '../store/Stamps';
import type { Store } from '../store/Store';

/** The devices on which an account was ever registered. */
export class Devices {
  constructor(
    private readonly store: Store,
    private readonly stamps: Stamps,
  ) {}

  /** A new device need not hear of reports older than itself: the journal tells it the state of every message. */
  remember({ account, id }: Device): void {
    this.store.run(
      'insert into devices (account, device_id, heard) values (?, ?, ?) on conflict do nothing',
      account,
      id,
      this.stamps.next(),
    );
  }

  idsOf(account: string): string[] {
    return this.store
      .list<{ device_id: string }>('select device_id from devices where account = ?', account)
      .map(({ device_id }) => device_id);
  }

  noteHeard({ account, id }: Device, report: number): void {
    this.store.run('update devices set heard = ? where account = ? and device_id = ?', report, account, id);
  }
}

import { createHash } from 'node:crypto';
import type { Accounts } from '../accounts/Accounts';
import type { SeededCalls } from '../controls/ServerControls';
import type { Store } from '../store/Store';
import type { PastCall } from './Call';

const TOLD = 100;
const lists = ['placed', 'received'] as const;
type List = (typeof lists)[number];

/** As accounts read it. */
interface ToldCall {
  sessionId: string;
  remoteParty: string;
  displayName: string;
  startTime: string;
  stopTime: string;
  timezone: string;
  duration: number;
  media: string[];
  fromTag: string;
  toTag: string;
  proxyIP: string;
}

interface Row {
  call_id: string;
  remote_party: string;
  display_name: string;
  started: number;
  seconds: number;
  has_video: number;
}

/** What accounts read of their calls, also of those that came while all their devices were off. */
export class CallHistory {
  constructor(
    private readonly store: Store,
    private readonly accounts: Accounts,
  ) {}

  /** A call is written down once it is over for all devices. */
  add({ answeredAt, callId, callee, caller, dialled, endedAt, hasVideo, placedBy, startedAt }: PastCall): void {
    const seconds = answeredAt === null ? 0 : Math.round((endedAt - answeredAt) / 1000);
    const row = { call_id: callId, started: startedAt, seconds, has_video: Number(hasVideo) };
    if (this.accounts.find(placedBy)) {
      const display_name = dialled === callee ? (this.accounts.find(callee)?.display_name ?? '') : '';
      this.write(placedBy, 'placed', { ...row, remote_party: dialled, display_name });
    }
    if (this.accounts.find(callee))
      this.write(callee, 'received', { ...row, remote_party: caller.uri, display_name: caller.display_name });
  }

  seed(account: string, calls: SeededCalls): void {
    for (const list of lists)
      for (const { at, callId, name = '', peer, seconds = 0, video = false } of calls[list] ?? [])
        this.write(account, list, {
          call_id: callId,
          remote_party: peer,
          display_name: name,
          started: at,
          seconds,
          has_video: Number(video),
        });
  }

  of(account: string): Record<List, ToldCall[]> {
    const read = (list: List): ToldCall[] =>
      this.store
        .list<Row>(
          `select * from calls where account = ? and list = ? order by started desc limit ${TOLD}`,
          account,
          list,
        )
        .map(asTold);
    return { placed: read('placed'), received: read('received') };
  }

  private write(account: string, list: List, row: Row): void {
    this.store.run(
      'insert or replace into calls values (?, ?, ?, ?, ?, ?, ?, ?)',
      account,
      list,
      row.call_id,
      row.remote_party,
      row.display_name,
      row.started,
      row.seconds,
      row.has_video,
    );
  }
}

const clock = (time: number): string => new Date(time).toISOString().slice(0, 19).replace('T', ' ');
/** Drawn for each call, and the same whenever it is told. */
const tagOf = (callId: string, side: string): string =>
  createHash('sha256').update(`${side} ${callId}`).digest('hex').slice(0, 10);

const asTold = (row: Row): ToldCall => ({
  sessionId: row.call_id,
  remoteParty: row.remote_party,
  displayName: row.display_name,
  startTime: clock(row.started),
  stopTime: clock(row.started + row.seconds * 1000),
  timezone: 'UTC',
  duration: row.seconds,
  media: row.has_video ? ['audio', 'video'] : ['audio'],
  fromTag: tagOf(row.call_id, 'from'),
  toTag: tagOf(row.call_id, 'to'),
  proxyIP: '127.0.0.1',
});

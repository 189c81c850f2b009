import type { KeyValue } from '../../src/platform/keyValue';
import type { NativeModules } from '../../src/platform/modules';

const KEY = 'exits';
const REMEMBERED = 20;

/** By the numbers that Android gives them. */
const reasons = {
  crash: 4,
  'native crash': 5,
  'not responding': 6,
  'closed by its owner': 10,
} as const;
export type ExitReason = keyof typeof reasons;

interface Exit {
  timestamp: number;
  reason: number;
  [fact: string]: unknown;
}

/** Only the system sees what such an app was doing. */
const dumped: Partial<Record<ExitReason, string>> = {
  'native crash': '"main" prio=5 tid=1 Native\n  #00 pc 0004f2c8  libc.so (abort+160)',
  'not responding': '"main" prio=5 tid=1 Blocked\n  - waiting to lock <0x0a1b2c3d>',
};

/** How the app has ended, the newest last. The phone remembers it while the app is closed. */
export class AppExits {
  private readonly exits: Promise<Exit[]>;
  private due: ExitReason | null = null;

  constructor(private readonly memory: KeyValue) {
    this.exits = memory.get(KEY).then((text) => JSON.parse(text ?? '[]') as Exit[]);
  }

  /** For the end that comes now: whoever ends the app says why. */
  because(reason: ExitReason): void {
    this.due = reason;
  }

  /** The app has ended; nobody who has said why means that its page was left. */
  ended(processName: string): ExitReason | null {
    const why = this.due;
    this.due = null;
    if (!why) return null;
    const trace = dumped[why];
    void this.remember({
      timestamp: Date.now(),
      reason: reasons[why],
      reasonText: why.toUpperCase().replaceAll(' ', '_'),
      description: why,
      processName,
      importance: 100,
      pss: 182_000,
      rss: 240_000,
      ...(trace ? { trace } : { traceUnavailableReason: 'the system keeps none for this reason' }),
    });
    return why;
  }

  readonly module: NonNullable<NativeModules['AppExitInfo']> = {
    getRecentExits: async (since, limit) =>
      (await this.exits).filter(({ timestamp }) => timestamp > since).slice(-limit),
  };

  private async remember(exit: Exit): Promise<void> {
    const exits = await this.exits;
    exits.push(exit);
    exits.splice(0, exits.length - REMEMBERED);
    await this.memory.set(KEY, JSON.stringify(exits));
  }
}

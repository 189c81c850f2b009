import type { Database, Databases } from '../../src/platform/database';
import { guarded } from '../guarded';
import type { Run } from '../Run';
import { Line } from './Line';
import type { RunSql } from './sqliteEngine';
import { asResult, runTransaction, type SendSql } from './transaction';

/** The phone's databases, a line for each: transactions run in the order in which they were started, whoever did. */
export class PhoneDatabases {
  private readonly lines = new Map<string, Line>();
  constructor(private readonly runSql: RunSql) {}

  /** When the run of the app is over, its open transaction rolls back and those in line are dropped. */
  facility(run: Pick<Run, 'over' | 'reportError'>): Databases {
    return { open: async (name) => this.open(name, run) };
  }

  private open(name: string, run: Pick<Run, 'over' | 'reportError'>): Database {
    const line = this.lines.get(name) ?? new Line();
    this.lines.set(name, line);
    let isOpen = true; // the file stays open: it belongs to all handles
    const next = <Answer>(job: (send: SendSql) => Promise<Answer>): Promise<Answer> => {
      if (!isOpen) throw new Error(`This handle of ${name} is closed`);
      return line.next(() => job((statements) => this.runSql(name, statements)));
    };
    return {
      transaction(body, failed = run.reportError, done) {
        const outcome = { failed: guarded(run, failed), done: guarded(run, done) };
        void next((send) => runTransaction(send, run.over, body, outcome));
      },
      async executeSql(text, values) {
        const sent = await next(async (send) => {
          run.over.throwIfAborted();
          return { answering: send([{ text, values }]) }; // the next in line need not wait for the answer
        });
        const { answers, error } = await sent.answering;
        if (error !== undefined) throw new Error(error);
        return asResult(answers[0]!);
      },
      close: async () => void (isOpen = false),
    };
  }
}

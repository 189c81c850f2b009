import type { Database, Databases, Result, Transaction } from '../../src/platform/database';
import type { Run } from '../Run';
import type { DatabaseLines } from './DatabaseLines';
import type { Answer, Statement } from './sqliteEngine';

interface Step extends Statement {
  ok?: ((tx: Transaction, result: Result) => void) | undefined;
  failed?: ((tx: Transaction, error: Error) => boolean | void) | undefined;
}

const asResult = ({ rows, rowsAffected }: Answer): Result => ({
  rowsAffected,
  rows: { length: rows.length, item: (index) => rows[index]! },
});

/** The databases as one run of the app sees them: when it is over, its open transaction rolls back and those in line are dropped. */
export function databasesFor(lines: DatabaseLines, run: Run): Databases {
  async function runTransaction(name: string, body: (tx: Transaction) => void): Promise<void> {
    if (run.over.aborted) return;
    const steps: Step[] = [];
    const tx: Transaction = {
      executeSql: (text, values, ok, failed) => void steps.push({ text, values, ok, failed }),
    };
    body(tx);
    await lines.run(name, [{ text: 'begin' }]);
    try {
      for (let step = steps.shift(); step; step = steps.shift()) {
        const { answers, error } = await lines.run(name, [{ text: step.text, values: step.values }]);
        run.over.throwIfAborted();
        if (error === undefined) step.ok?.(tx, asResult(answers[0]!));
        else if (step.failed?.(tx, new Error(error)) !== false) throw new Error(error);
      }
      const { error } = await lines.run(name, [{ text: 'commit' }]);
      if (error !== undefined) throw new Error(error);
    } catch (error) {
      await lines.run(name, [{ text: 'rollback' }]);
      throw error;
    }
  }
  const open = (name: string): Database => ({
    transaction: (body, failed, done) =>
      void lines
        .next(name, () => runTransaction(name, body))
        .then(
          () => done?.(),
          (error: Error) => failed?.(error),
        ),
    executeSql: (text, values) =>
      lines.next(name, async () => {
        const { answers, error } = await lines.run(name, [{ text, values }]);
        if (error !== undefined) throw new Error(error);
        return asResult(answers[0]!);
      }),
    close: async () => undefined,
  });
  return { open: async (name) => open(name) };
}

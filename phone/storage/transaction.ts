import type { Result, Row, Transaction, Value } from '../../src/platform/database';
import type { Answer, Answers, Statement } from './sqliteEngine';

/** Sends statements to one database. Answers come in the order of the calls, so nobody has to wait before sending more. */
export type SendSql = (statements: Statement[]) => Promise<Answers>;

interface Step extends Statement {
  ok?: ((tx: Transaction, result: Result) => void) | undefined;
  failed?: ((tx: Transaction, error: Error) => boolean | void) | undefined;
}

export interface Outcome {
  failed(error: Error): void;
  done(): void;
}

export const asResult = ({ columns, rows, rowsAffected }: Answer): Result => ({
  rowsAffected,
  rows: { length: rows.length, item: (index) => named(columns, rows[index]!) },
});

function named(columns: string[], values: Value[]): Row {
  const row: Row = {};
  for (let place = 0; place < columns.length; place += 1) row[columns[place]!] = values[place]!;
  return row;
}

/** Resolves when the transaction's last statement has been sent, which is before its outcome is known. */
export async function runTransaction(
  send: SendSql,
  over: AbortSignal,
  body: (tx: Transaction) => void,
  outcome: Outcome,
): Promise<void> {
  if (over.aborted) return;
  const finish = (last: Statement[]): void =>
    void send([...last, { text: 'commit' }]).then(({ error }) =>
      error === undefined ? outcome.done() : outcome.failed(new Error(error)),
    );
  const steps: Step[] = [];
  const tx: Transaction = { executeSql: (text, values, ok, failed) => void steps.push({ text, values, ok, failed }) };
  try {
    body(tx);
    let opening = [{ text: 'begin' }];
    // Nobody will add to it in between, so all of it goes at once.
    if (!steps.some(({ ok, failed }) => ok || failed)) return finish([...opening, ...steps]);
    do {
      const batch = steps.splice(0);
      const { answers, error } = await send([...opening, ...batch.map(({ text, values }) => ({ text, values }))]);
      const results = answers.slice(opening.length).map(asResult);
      results.forEach((result, index) => batch[index]!.ok?.(tx, result));
      if (error !== undefined) {
        if (batch[results.length]?.failed?.(tx, new Error(error)) !== false) throw new Error(error);
        steps.unshift(...batch.slice(results.length + 1));
      }
      over.throwIfAborted(); // else half a transaction of a dead app would be stored
      opening = [];
    } while (steps.length > 0);
  } catch (error) {
    void send([{ text: 'rollback' }]).then(() => outcome.failed(error as Error));
    return;
  }
  finish([]);
}

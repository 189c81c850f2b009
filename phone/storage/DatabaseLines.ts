import { Line } from './Line';
import type { Answer, RunSql, Statement } from './sqliteEngine';

/** One line for each database file: what is asked of it runs in order, whoever asks. */
export class DatabaseLines {
  private readonly lines = new Map<string, Line>();
  constructor(readonly run: RunSql) {}

  next<T>(name: string, job: () => Promise<T>): Promise<T> {
    const line = this.lines.get(name) ?? new Line();
    this.lines.set(name, line);
    return line.next(job);
  }

  /** All or nothing. */
  runTogether(name: string, statements: Statement[]): Promise<Answer[]> {
    return this.next(name, async () => {
      const { answers, error } = await this.run(name, [{ text: 'begin' }, ...statements, { text: 'commit' }]);
      if (error !== undefined) {
        await this.run(name, [{ text: 'rollback' }]);
        throw new Error(error);
      }
      return answers.slice(1, -1);
    });
  }
}

import { phone } from '../platform/phone';

interface Batch {
  text: string;
  written: Promise<void>;
}

/**
 * A text file that many add to without waiting. All work on it happens in the order asked for, so a rewrite loses no
 * line; texts that come while the phone is still writing go out together.
 */
export class SharedTextFile {
  private last: Promise<unknown> = Promise.resolve();
  private batch: Batch | null = null;

  constructor(readonly path: string) {}

  append(text: string): Promise<void> {
    if (this.batch) {
      this.batch.text += text;
      return this.batch.written;
    }
    const batch: Batch = {
      text,
      written: this.next(() => {
        if (this.batch === batch) this.batch = null;
        return phone.files.appendText(this.path, batch.text);
      }),
    };
    this.batch = batch;
    return batch.written;
  }

  read(): Promise<string> {
    return this.next(() => phone.files.readText(this.path));
  }

  /** `change` answers null to leave the file as it is. */
  rewrite(change: (text: string) => string | null): Promise<void> {
    return this.next(async () => {
      const text = change(await phone.files.readText(this.path));
      if (text !== null) await phone.files.writeText(this.path, text);
    });
  }

  remove(): Promise<void> {
    return this.next(() => phone.files.remove(this.path));
  }

  private next<T>(job: () => Promise<T>): Promise<T> {
    this.batch = null; // what is appended from now on comes after this job
    const turn = this.last.then(job);
    this.last = turn.catch(() => undefined);
    return turn;
  }
}

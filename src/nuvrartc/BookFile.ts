import { phone } from '../platform/phone';
import { type BookPage, bookPage } from './bookWire';

/** So many changes may follow the last complete copy before the file is written anew. */
const LONGEST_FILE = 500;

/**
 * The address book on the phone: one page of changes a line, the first one complete. Appending is quick, however large the
 * book is.
 */
export class BookFile {
  readonly #path: string;
  readonly #folder: string;
  #lines = 0;
  #turn: Promise<void> = Promise.resolve();

  constructor(account: string) {
    // An address comes from outside: it must not lead to another folder than its own.
    this.#folder = `${phone.files.documents}/${account.replace(/[\\/]/g, '_')}/addressbook`;
    this.#path = `${this.#folder}/book.jsonl`;
  }

  get isLong(): boolean {
    return this.#lines > LONGEST_FILE;
  }

  /** Null when there is none, or when it can't be read. */
  async read(): Promise<BookPage[] | null> {
    try {
      const lines = (await phone.files.readText(this.#path)).split('\n');
      const isCutShort = lines.pop() !== ''; // the app was killed while it wrote
      this.#lines = isCutShort ? Number.POSITIVE_INFINITY : lines.length;
      return lines.map((line) => bookPage(JSON.parse(line), 'the stored address book'));
    } catch {
      return null;
    }
  }

  replace(pages: readonly BookPage[]): Promise<void> {
    return this.#write(async () => {
      await phone.files.makeFolder(this.#folder);
      await phone.files.writeText(`${this.#path}.new`, textOf(pages));
      await phone.files.move(`${this.#path}.new`, this.#path);
      this.#lines = pages.length;
    });
  }

  add(page: BookPage): Promise<void> {
    this.#lines += 1;
    return this.#write(() => phone.files.appendText(this.#path, textOf([page])));
  }

  /** One after the other. Without the file, the next start only takes longer. */
  #write(work: () => Promise<void>): Promise<void> {
    this.#turn = this.#turn.then(work).catch(() => undefined);
    return this.#turn;
  }
}

const textOf = (pages: readonly BookPage[]): string => pages.map((page) => `${JSON.stringify(page)}\n`).join('');

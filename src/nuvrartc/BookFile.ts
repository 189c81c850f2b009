import { phone } from '../platform/phone';
import { type BookPage, bookPage } from './bookWire';

/** So many changes may follow the last complete copy before all is written anew. */
const MOST_CHANGES = 500;

/** The address book on the phone: a complete copy, and beside it what has changed since, for that is quickly written. */
export class BookFile {
  readonly #folder: string;
  #changes = 0;
  #turn: Promise<void> = Promise.resolve();

  constructor(account: string) {
    // An address comes from outside: it must not lead to another folder than its own.
    this.#folder = `${phone.files.documents}/${account.replace(/[\\/]/g, '_')}/addressbook`;
  }

  get hasManyChanges(): boolean {
    return this.#changes > MOST_CHANGES;
  }

  /** Null when there is none, or when it can't be read. */
  async read(): Promise<BookPage[] | null> {
    try {
      const book = pagesIn(await phone.files.readText(`${this.#folder}/book.jsonl`));
      const text = await phone.files.readText(`${this.#folder}/changes.jsonl`).catch(() => '');
      // The last one may be cut short: the app was killed while it wrote.
      const changes = pagesIn(text.slice(0, text.lastIndexOf('\n') + 1));
      this.#changes = text.endsWith('\n') || !text ? changes.length : Number.POSITIVE_INFINITY;
      const { version } = book.at(-1)!;
      return [...book, ...changes.filter((page) => page.version >= version)];
    } catch {
      return null;
    }
  }

  replace(pages: readonly BookPage[]): Promise<void> {
    return this.#write(async () => {
      const { makeFolder, move, remove, writeText } = phone.files;
      await makeFolder(this.#folder);
      await writeText(`${this.#folder}/book.new`, textOf(pages));
      await move(`${this.#folder}/book.new`, `${this.#folder}/book.jsonl`);
      await remove(`${this.#folder}/changes.jsonl`).catch(() => undefined); // there may be none
      this.#changes = 0;
    });
  }

  add(...pages: BookPage[]): Promise<void> {
    this.#changes += pages.length;
    return this.#write(() => phone.files.appendText(`${this.#folder}/changes.jsonl`, textOf(pages)));
  }

  /** One after the other. Without the files, the next start only takes longer. */
  #write(work: () => Promise<void>): Promise<void> {
    this.#turn = this.#turn.then(work).catch(() => undefined);
    return this.#turn;
  }
}

const textOf = (pages: readonly BookPage[]): string => pages.map((page) => `${JSON.stringify(page)}\n`).join('');

const pagesIn = (text: string): BookPage[] =>
  text
    .split('\n')
    .filter(Boolean)
    .map((line) => bookPage(JSON.parse(line), 'the stored address book'));

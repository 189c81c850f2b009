// Measures on generated accounts of two sizes: what matters is how a figure grows, more than the figure.
import { contactRows } from './bench/contacts';

export interface BenchRow {
  name: string;
  /** Milliseconds for an account of this size, without what it took to make it. */
  measure(size: number): Promise<number>;
}

console.log = () => undefined; // the app's own lines

const SIZES = [1000, 10_000] as const;
const ROUNDS = 3;
const rows: BenchRow[] = [...contactRows];

async function median(measure: () => Promise<number>): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) times.push(await measure());
  return times.sort((one, other) => one - other)[Math.floor(ROUNDS / 2)]!;
}

const cells = (...texts: string[]): string => texts.map((text, column) => text.padEnd(column ? 14 : 44)).join('');

console.info(cells('', ...SIZES.map((size) => size.toLocaleString('en')), 'ten times more'));
for (const { measure, name } of rows) {
  const [few, many] = [await median(() => measure(SIZES[0])), await median(() => measure(SIZES[1]))];
  console.info(cells(name, `${few.toFixed(3)} ms`, `${many.toFixed(3)} ms`, `costs ${(many / few).toFixed(1)} x`));
}
process.exit(0);

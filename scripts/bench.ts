// Measures on generated accounts of two sizes: what matters is how a figure grows, more than the figure.
// `npm run bench pictures` measures only what has that word in its name.
import { addressBookRows } from './bench/addressBook';
import type { BenchRow } from './bench/BenchRow';
import { callRows, endCalls, sealedCallRows } from './bench/calls';
import { contactRows } from './bench/contacts';
import { conversationRows } from './bench/conversations';
import { exportRows } from './bench/exports';
import { galleryRows } from './bench/galleries';
import { pictureRows } from './bench/pictures';
import { placeRows } from './bench/places';
import { ringingRows } from './bench/ringing';
import { endRooms, roomRows } from './bench/rooms';
import { measureHouse } from './bench/house';
import { measureScrubber } from './bench/scrubber';

console.log = () => undefined; // the app's own lines

const [word = ''] = process.argv.slice(2);
const ROUNDS = 3;
const tables: { of: string; sizes: [number, number]; rows: BenchRow[] }[] = [
  { of: 'contacts', sizes: [1000, 10_000], rows: [...contactRows, ...ringingRows, ...addressBookRows] },
  { of: 'messages', sizes: [10_000, 100_000], rows: [...conversationRows, ...exportRows] },
  { of: 'messages', sizes: [100, 100_000], rows: callRows },
  { of: 'pictures', sizes: [50, 5000], rows: galleryRows },
  { of: 'faces', sizes: [1, 2000], rows: pictureRows },
  { of: 'contacts', sizes: [100, 10_000], rows: sealedCallRows },
  { of: 'positions', sizes: [10, 10_000], rows: placeRows },
  { of: 'people', sizes: [3, 6], rows: roomRows },
];

async function median(measure: () => Promise<number>): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) times.push(await measure());
  return times.sort((one, other) => one - other)[Math.floor(ROUNDS / 2)]!;
}

const cells = (...texts: string[]): string => texts.map((text, column) => text.padEnd(column ? 16 : 46)).join('');

if (!word) {
  await measureHouse((name, figure) => console.info(cells(name, figure)));
  await measureScrubber((name, figure) => console.info(cells(name, figure)));
}
for (const { of, rows: all, sizes } of tables) {
  const rows = all.filter(({ name }) => name.includes(word));
  if (rows.length === 0) continue;
  console.info();
  console.info(
    cells('', ...sizes.map((size) => `${size.toLocaleString('en')} ${of}`), `${sizes[1] / sizes[0]} times more`),
  );
  for (const { measure, name, unit = ' ms' } of rows) {
    const [few, many] = [await median(() => measure(sizes[0])), await median(() => measure(sizes[1]))];
    console.info(
      cells(name, `${few.toFixed(1)}${unit}`, `${many.toFixed(1)}${unit}`, `gives ${(many / few).toFixed(1)} x`),
    );
  }
}
await endCalls();
await endRooms();
process.exit(0);

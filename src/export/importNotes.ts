import { activeList, contactTrain, type DayCount, periodOf, sums } from './importDates';
import type { Choice, ImportState } from './useImport';

const listed = (entries: readonly { name: string; count: number }[], chosen: string | null): string =>
  entries.map(({ name, count }) => `${name}:${count}${name === chosen ? '*' : ''}`).join('  ') || '(none)';

const periods = (counts: readonly DayCount[], chosen: string | null): string =>
  listed(
    counts.map(({ day, count }) => ({ name: day, count })).sort((one, other) => (one.name < other.name ? 1 : -1)),
    chosen,
  );

const labels = (all: Record<string, string>, chosen: string): string =>
  Object.entries(all)
    .map(([id, label]) => (id === chosen ? `[${label}]` : label))
    .join(' ');

/** What the dialog shows, for the log: a user who misses something can tell what was offered. */
export function importNotes(
  choice: Choice,
  kinds: Record<string, string>,
  categories: Record<string, string>,
  { index, newItems, preview, result, progress }: ImportState,
): string[] {
  const { kind, category, contact, year, month, day } = choice;
  const notes = [`kind: ${labels(kinds, kind)}`];
  if (kind !== 'contacts') {
    const days = activeList(index, kind, category);
    const train = contactTrain(newItems).map((one) => ({ name: one.contact, count: one.count }));
    notes.push(
      `category: ${labels(categories, category)}`,
      `contact train: ${contact ? 'All' : '[All]'}  ${listed(train, contact)}`,
      `year: ${periods(sums(days, 4), year)}`,
    );
    if (year) notes.push(`month: ${periods(sums(days, 7, year), month)}`);
    if (month) notes.push(`day: ${periods(sums(days, 10, month), day)}`);
  }
  const counter = preview
    ? `${preview.newCount} new of ${preview.serverCount}`
    : result && `imported ${result.imported}`;
  const button = preview?.newCount ? `Import ${preview.newCount}` : 'Nothing new';
  return [
    ...notes,
    `selection: ${kind} · ${category} · ${contact ?? '(all)'} · ${periodOf(choice)}`,
    `counter: ${counter ?? 'computing…'}`,
    `import button: ${button} ${progress || !preview?.newCount ? '(disabled)' : '(ENABLED)'}`,
  ].map((note) => `[import-ui] ${note}`);
}

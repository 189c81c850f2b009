import type { ChatMessage } from '../../foundation/chatMessage';
import type { MessageCategory } from './ChatBoxProps';
import type { Period, Pill, Pills } from './datePills';
import { selectedId } from './datePills';

interface FilteredView {
  contact: string;
  category: MessageCategory;
  pills: Pills;
  period: Period;
  shown: readonly ChatMessage[];
  isLoading: boolean;
}

/** Support reads from it whether a filtered chat shows as much as its date bar promises. */
export function filterReport({ category, contact, isLoading, period, pills, shown }: FilteredView): string {
  const selected = selectedId(period);
  const all = [...pills.years, ...pills.months, ...pills.days];
  const promised = selected ? all.filter(({ id }) => id === selected) : pills.years;
  const expected = promised.reduce((sum, { count }) => sum + count, 0);
  const facts = {
    contact,
    category,
    years: listed(pills.years),
    months: listed(pills.months),
    days: listed(pills.days),
    selected: selected ?? 'none',
    shown: shown.length,
    downloaded: shown.filter(({ metadata }) => metadata.local_url).length,
    expected,
  };
  const texts = Object.entries(facts).map(([name, value]) => `${name}=${value}`);
  return ['[filterUI]', ...texts, verdict()].join(' ');

  function verdict(): string {
    if (isLoading) return 'loading';
    if (selected && promised.length === 0) return 'no pill for selection';
    return expected === shown.length ? 'OK' : 'MISMATCH';
  }
}

const listed = (pills: readonly Pill[]): string => pills.map(({ count, id }) => `${id}:${count}`).join(',') || 'none';

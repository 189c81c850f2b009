/** Stands for lines without a tag, also in what the user has selected. */
export const UNTAGGED = '__untagged__';

export interface TagCount {
  name: string;
  /** Of the lines that carry it. */
  count: number;
}

const tagPattern = /\[([A-Za-z][A-Za-z0-9_-]*)\]/g;
const noTags: ReadonlySet<string> = new Set();

/** The console's copies of log lines begin with it. */
export const withoutConsoleMark = (text: string): string => text.replaceAll('[APPLOG] ', '');

function tagsOf(line: string): ReadonlySet<string> {
  if (!line.includes('[')) return noTags;
  const tags = new Set(Array.from(line.matchAll(tagPattern), ([, tag]) => tag!));
  return tags.size ? tags : noTags;
}

const meets = (tags: ReadonlySet<string>, selected: ReadonlySet<string>): boolean =>
  [...tags].some((tag) => selected.has(tag));

const isSelected = (tags: ReadonlySet<string>, selected: ReadonlySet<string>): boolean =>
  selected.size === 0 || (tags.size ? meets(tags, selected) : selected.has(UNTAGGED));

/** Whether a line shows for what was selected: viewing and deleting go by the same rule. */
const isShown = (tags: ReadonlySet<string>, selected: ReadonlySet<string>, refinedBy: ReadonlySet<string>): boolean =>
  isSelected(tags, selected) && (refinedBy.size === 0 || meets(tags, refinedBy));

/** What is left of a log when the selected lines are deleted. */
export function withoutSelected(text: string, selected: ReadonlySet<string>, refinedBy: ReadonlySet<string>): string {
  const stays = (line: string): boolean => !isShown(tagsOf(withoutConsoleMark(line)), selected, refinedBy);
  return text.split('\n').filter(stays).join('\n');
}

/** A log with the tags of each line, found once: filters and counts only walk the sets. */
export class TaggedLog {
  readonly lines: readonly string[];
  readonly tags: readonly TagCount[];
  readonly untaggedCount: number;
  readonly nonEmptyLineCount: number;
  private readonly tagsOfLines: readonly ReadonlySet<string>[];

  constructor(text: string) {
    this.lines = text ? text.split('\n') : [];
    this.tagsOfLines = this.lines.map(tagsOf);
    const filled = this.tagsOfLines.filter((_, index) => /\S/.test(this.lines[index]!));
    this.nonEmptyLineCount = filled.length;
    this.untaggedCount = filled.filter((tags) => !tags.size).length;
    this.tags = counted(this.tagsOfLines);
  }

  /** Which lines show, in their order. */
  filterIndices(selected: ReadonlySet<string>, refinedBy: ReadonlySet<string>): number[] {
    return this.tagsOfLines.flatMap((tags, index) => (isShown(tags, selected, refinedBy) ? [index] : []));
  }

  /** By which further tags the lines of a selection can be refined. */
  getSubTags(selected: ReadonlySet<string>): TagCount[] {
    if (!selected.size) return [];
    const shown = this.tagsOfLines.filter((tags) => isSelected(tags, selected));
    return counted(shown).filter(({ name }) => !selected.has(name));
  }
}

function counted(lines: readonly ReadonlySet<string>[]): TagCount[] {
  const counts = new Map<string, number>();
  for (const tags of lines) for (const tag of tags) counts.set(tag, (counts.get(tag) ?? 0) + 1);
  return Array.from(counts, ([name, count]) => ({ name, count })).sort(
    (one, other) => other.count - one.count || one.name.localeCompare(other.name),
  );
}

/** A table as this version of the app wants it. */
export interface Table {
  name: string;
  /**
   * Raised with every step below. A new column needs neither: whatever an older database lacks is added at the start.
   */
  version: number;
  /** In order, with type and default. */
  columns: Record<string, string>;
  key: string;
  /** Made when missing, on new databases and on old ones. */
  indexes?: Record<string, string>;
  /** What a new column doesn't cover, by the version that it leads to. Each runs once, and as a whole or not at all. */
  steps: Record<number, string[]>;
}

export const creation = (name: string, { columns, key }: Pick<Table, 'columns' | 'key'>): string => {
  const list = Object.entries(columns).map(([column, type]) => `${column} ${type}`);
  return `create table if not exists ${name} (${list.join(', ')}, primary key (${key}))`;
};

/** How many messages a conversation has on one day. */
export interface DayCount {
  /** "2024-03-05", in the phone's own time zone. */
  day_id: string;
  count: number;
}

/** A year, a month or a day to pick. */
export interface Pill {
  id: string;
  label: string;
  sortKey: number;
  count: number;
}

/** Which transfers of a conversation a dialog means. */
export interface TransferFilter {
  incoming: boolean;
  outgoing: boolean;
  /** Absent for any time. */
  period?: Date | null;
  /** "before": older than the period; anything else: newer. */
  periodType?: string;
}

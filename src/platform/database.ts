export type Value = string | number | null | Uint8Array;
export type Row = Record<string, Value>;

export interface Rows {
  length: number;
  item(index: number): Row;
}
export interface Result {
  rows: Rows;
  rowsAffected: number;
}

export interface Transaction {
  /** Without `failed`, or when it answers anything but false, a failed statement rolls the transaction back. */
  executeSql(
    text: string,
    values?: Value[],
    ok?: (tx: Transaction, result: Result) => void,
    failed?: (tx: Transaction, error: Error) => boolean | void,
  ): void;
}

/**
 * Transactions run one at a time, in the order in which they were started. What the phone has no room for fails with an
 * error whose message contains "No space left".
 */
export interface Database {
  transaction(body: (tx: Transaction) => void, failed?: (error: Error) => void, done?: () => void): void;
  /** One statement outside any transaction, for pragmas. */
  executeSql(text: string, values?: Value[]): Promise<Result>;
  close(): Promise<void>;
}

export interface Databases {
  open(name: string): Promise<Database>;
}

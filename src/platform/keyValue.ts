/** Texts by key that outlive the app. */
export interface KeyValue {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
  removeMany(keys: string[]): Promise<void>;
  /** Always in the same order. */
  keys(): Promise<string[]>;
}

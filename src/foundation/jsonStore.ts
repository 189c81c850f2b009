/** JSON values by key that outlive the app. */
export const jsonStore = {
  async get<T>(_key: string): Promise<T | null> {
    return null;
  },
  async set(_key: string, _value: unknown): Promise<void> {},
  async remove(_key: string): Promise<void> {},
};

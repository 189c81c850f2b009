import { phone } from '../platform/phone';

/** Private keys that were set aside: unreadable for whoever gets hold of the phone's storage. */
const isSecret = (key: string): boolean => key.startsWith('keyArchive:');

/** JSON values by key that outlive the app. */
export const jsonStore = {
  /** Null for a key that was never set; rejects when the stored text is no JSON. */
  async get<T>(key: string): Promise<T | null> {
    const stored = await phone.keyValue.get(key);
    if (stored === null) return null;
    return JSON.parse(isSecret(key) ? await phone.secrets.reveal(stored) : stored) as T;
  },

  async set(key: string, value: unknown): Promise<void> {
    const text = JSON.stringify(value) ?? 'null';
    await phone.keyValue.set(key, isSecret(key) ? await phone.secrets.protect(text) : text);
  },

  async remove(key: string): Promise<void> {
    await phone.keyValue.remove(key);
  },
};

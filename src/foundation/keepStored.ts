import { jsonStore } from './jsonStore';

/** Answers a way to store what the value is by then. Many changes in a row are written together. */
export function keepStored(key: string, value: () => unknown): () => Promise<void> {
  let last: Promise<void> = Promise.resolve();
  let next: Promise<void> | null = null;
  return () => {
    next ??= last.then(() => {
      next = null;
      return jsonStore.set(key, value()).catch(() => undefined);
    });
    last = next;
    return last;
  };
}

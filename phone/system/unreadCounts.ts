import type { KeyValue } from '../../src/platform/keyValue';
import type { UnreadModule } from '../../src/platform/modules';

const KEY = 'unread';

/** Android's own count of unread messages by sender. The phone remembers it while the app is closed. */
export function unreadCounts(memory: KeyValue): UnreadModule {
  const remembered = memory.get(KEY).then((text) => new Map<string, number>(JSON.parse(text ?? '[]')));
  let isStoring = false;
  const set = async (address: string, count: number): Promise<void> => {
    const counts = await remembered;
    if (count > 0) counts.set(address, count);
    else counts.delete(address);
    if (isStoring) return;
    isStoring = true;
    queueMicrotask(() => {
      isStoring = false; // the counts of all contacts at once are one record
      void memory.set(KEY, JSON.stringify([...counts]));
    });
  };
  return {
    setUnreadForContact: (address, count) => void set(address, count),
    resetUnreadForContact: (address) => void set(address, 0),
    getAllUnread: async () => Object.fromEntries(await remembered),
    getAllMissedCalls: async () => ({}),
  };
}

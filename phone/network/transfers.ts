import type { Transfers } from '../../src/platform/http';

export const noTransfers: Transfers = {
  upload: () => ({ done: Promise.reject(new Error('soon')), cancel: () => undefined }),
  download: (id) => ({ id, listen: () => ({ remove: () => undefined }), stop: () => undefined }),
  existing: async () => [],
};

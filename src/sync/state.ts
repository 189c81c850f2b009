/** How far this phone is in step with the others. All of it is the account's. */
export interface SyncState {
  syncConversations: boolean;
  firstSyncPending: boolean;
  journalSyncActive: boolean;
  storageUpToDateBanner: boolean;
  lastSyncId: string | null;
  lastSyncTimestamp: Date | null;
  /** 100 when nothing is being applied. */
  syncPercentage: number;
}

export const syncStateOfAccount = (): SyncState => ({
  syncConversations: false,
  firstSyncPending: false,
  journalSyncActive: false,
  storageUpToDateBanner: false,
  lastSyncId: null,
  lastSyncTimestamp: null,
  syncPercentage: 100,
});

import type { RequestDialog } from '../location/state';

/** Fields of subsystems that have no folder of their own yet; each moves there when it is built. All are the account's. */
export interface LaterState {
  /** The contacts are brought to the server's address book for the first time; meanwhile nobody disturbs. */
  contactsSyncing: boolean;
  _setupDndActive: boolean;
  avatarConflict: { items: unknown[]; account: string; resolve: (choice: Record<string, unknown>) => void } | null;
  conferenceRequestModal: RequestDialog & { room: string | null };
  screenShareRequestModal: RequestDialog & { callId: string | null };
}

const closed: RequestDialog = { show: false, fromUri: null, requestId: null, expiresAt: null };

export const laterStateOfAccount = (): LaterState => ({
  contactsSyncing: false,
  _setupDndActive: false,
  avatarConflict: null,
  conferenceRequestModal: { ...closed, room: null },
  screenShareRequestModal: { ...closed, callId: null },
});

import type { RequestDialog } from '../location/state';

/** Fields of subsystems that have no folder of their own yet; each moves there when it is built. All are the account's. */
export interface LaterState {
  avatarConflict: { items: unknown[]; account: string; resolve: (choice: Record<string, unknown>) => void } | null;
  conferenceRequestModal: RequestDialog & { room: string | null };
  screenShareRequestModal: RequestDialog & { callId: string | null };
}

const closed: RequestDialog = { show: false, fromUri: null, requestId: null, expiresAt: null };

export const laterStateOfAccount = (): LaterState => ({
  avatarConflict: null,
  conferenceRequestModal: { ...closed, room: null },
  screenShareRequestModal: { ...closed, callId: null },
});

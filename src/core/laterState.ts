/** Fields of subsystems that have no folder of their own yet; each moves there when it is built. All are the account's. */
export interface LaterState {
  avatarConflict: { items: unknown[]; account: string; resolve: (choice: Record<string, unknown>) => void } | null;
}

export const laterStateOfAccount = (): LaterState => ({
  avatarConflict: null,
});

import { RemovalNotes, removedConversations } from '../sync/removalNotes';

/** Calls whose note was deleted, by Call-ID, and deleted conversations by address: server and other devices go on telling of them. */
export const deletedCalls = new RemovalNotes((account) => `deletedHere.${account}:calls`);

/** Whether the user has done away with the note of this call, or with the whole conversation after it. */
export async function isCallForgotten(
  account: string,
  callId: string,
  peer: string,
  at: Date | null,
): Promise<boolean> {
  const address = peer.toLowerCase();
  const [here, anywhere] = await Promise.all([deletedCalls.load(account), removedConversations.load(account)]);
  if (here.has(callId)) return true;
  const removedAt = Math.max(here.get(address) ?? 0, anywhere.get(address) ?? 0);
  return at !== null && at.getTime() <= removedAt;
}

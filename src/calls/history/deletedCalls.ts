import { RemovalNotes, removedConversations } from '../../sync/removalNotes';

/** Calls whose note was deleted, by Call-ID, and deleted conversations by address: server and other devices go on telling of them. */
export const deletedCalls = new RemovalNotes((account) => `deletedHere.${account}:calls`);

/** Whether the user has done away with the note of this call, or with the whole conversation after it. Telephone numbers have several `forms`. */
export async function isCallForgotten(
  account: string,
  callId: string,
  forms: readonly string[],
  at: Date | null,
): Promise<boolean> {
  const [here, anywhere] = await Promise.all([deletedCalls.load(account), removedConversations.load(account)]);
  if (here.has(callId)) return true;
  const removals = forms.flatMap((form) => [here, anywhere].map((times) => times.get(form.toLowerCase()) ?? 0));
  const removedAt = Math.max(...removals);
  return at !== null && at.getTime() <= removedAt;
}

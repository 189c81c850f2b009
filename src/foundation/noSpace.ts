/** What the user reads when the phone has no room for something. */
export const NOT_ENOUGH_SPACE = 'Not enough free space';

/** Whether that is why nothing was written: as the phone says it of its database and its files. */
export const isNoSpace = (error: unknown): boolean => (error as Error).message.includes('No space left');

/** Databases write, too, when they delete. On a full phone they can only once files have gone. */
export async function deletingOnFullPhone<Answer>(
  deleteRows: () => Promise<Answer>,
  deleteFiles: () => Promise<void>,
): Promise<Answer> {
  try {
    return await deleteRows();
  } catch (error) {
    if (!isNoSpace(error)) throw error;
    await deleteFiles();
    return deleteRows();
  }
}

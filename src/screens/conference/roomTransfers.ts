import type { ChatMessage } from '../../foundation/chatMessage';
import { progressRecord, type TransferProgress } from '../../transfer/state';

/** What the bubbles of files follow while these are on their way. */
export const transfersIn = (messages: readonly ChatMessage[]): Record<string, TransferProgress> =>
  progressRecord(
    Object.fromEntries(
      messages.flatMap(({ _id, metadata: { progress }, pending }) => {
        const stage = pending ? 'upload' : 'download'; // also what the user has shared from another phone
        return typeof progress === 'number' ? [[_id, { stage, progress }]] : [];
      }),
    ),
  );

import type { ReactElement, ReactNode } from 'react';

interface SwipeReplyRowProps {
  onReply(): void;
  /** The finger has gone far enough for an answer. */
  onHaptic(): void;
  children: ReactNode;
}

/** A row that is answered by a swipe. */
export const SwipeReplyRow = ({ children }: SwipeReplyRowProps): ReactElement => <>{children}</>;

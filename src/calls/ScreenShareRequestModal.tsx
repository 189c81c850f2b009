import type { ReactElement } from 'react';
import { AnswerDialog, type RequestModalProps } from './AnswerDialog';

export const ScreenShareRequestModal = ({
  fromName,
  ...request
}: RequestModalProps & { fromName?: string | null }): ReactElement => (
  <AnswerDialog
    {...request}
    title="Share your screen"
    text={`${fromName || request.fromUri || 'your contact'} would like to see your screen.`}
    note="If you accept, your device will ask you to confirm screen recording, and everything on your screen — including notifications and other apps — becomes visible to them until you stop sharing."
    icon="monitor-share"
    what="screen sharing request"
  />
);

import type { ReactElement } from 'react';
import { AnswerDialog, type RequestModalProps } from './AnswerDialog';

export const ConferenceRequestModal = (request: RequestModalProps): ReactElement => (
  <AnswerDialog
    {...request}
    title="Move call to conference"
    text={`${request.fromUri || 'your contact'} would like to escalate this call to a conference and invite other people.`}
    note="If you accept, the current call will end and both parties will automatically join the same conference room. From there you can invite additional participants."
    icon="account-multiple-plus"
    what="conference request"
  />
);

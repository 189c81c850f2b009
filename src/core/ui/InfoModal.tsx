import type { ReactElement } from 'react';
import { DialogButton } from './DialogButton';
import { MessageDialog } from './MessageDialog';

export interface InfoModalProps {
  show: boolean;
  title?: string;
  message?: string;
  close(): void;
}

export const InfoModal = ({ show, title = '', message = '', close }: InfoModalProps): ReactElement => (
  <MessageDialog
    visible={show}
    title={title}
    message={message}
    onBack={close}
    buttons={<DialogButton compact label="OK" onPress={close} />}
  />
);

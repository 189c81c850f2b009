import type { ReactElement } from 'react';
import type { Contact } from '../../../contacts/contact';
import { ToolbarButton } from './ToolbarButton';

export interface CustomActionsProps {
  /** Pictures or videos wait to be sent. */
  sendingImage: boolean;
  deleteSharingAssets(): void;
  /** A voice memo waits to be sent; else one is being recorded. */
  recordingFile: string | null;
  recordAudio(): void;
  selectedContact: Contact | null;
}

/** Left of the text: what takes back the thing that the bar is about. */
export function CustomActions(props: CustomActionsProps): ReactElement {
  const { deleteSharingAssets, recordAudio, recordingFile, selectedContact, sendingImage } = props;
  if (sendingImage)
    return <ToolbarButton icon="delete" color="#E53935" label="Discard files" onPress={deleteSharingAssets} />;
  // The echo test records by itself, and can still be stopped.
  const isHidden = selectedContact?.tags.includes('test') ?? false;
  return recordingFile ? (
    <ToolbarButton
      icon={isHidden ? null : 'delete'}
      color="#E53935"
      label="Delete voice message"
      onPress={recordAudio}
    />
  ) : (
    <ToolbarButton icon={isHidden ? null : 'pause'} color="#2196F3" label="Pause recording" onPress={recordAudio} />
  );
}

import type { ChatMessage } from '../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import { chatOperations } from './chatOperations';

export const fileTransfers = chatOperations({
  downloadFile({ metadata }: ChatMessage): void {
    void this.props.downloadFile(metadata as FileTransferMetadata, true);
  },

  cancelTransfer({ direction, metadata }: ChatMessage): void {
    const file = metadata as FileTransferMetadata;
    void (direction === 'outgoing' ? this.props.uploadFile(file, true) : this.props.downloadFile(file, true, true));
  },
});

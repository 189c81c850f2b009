import type { ChatMessage } from '../../foundation/chatMessage';
import { type FileMetadata, hasFile } from '../../foundation/chatMetadata';
import { LOCATION } from '../../foundation/contentTypes';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import { chatOperations } from './chatOperations';

/** What happens because a row comes into view. */
export const viewport = chatOperations({
  onViewableItemsChanged(messages: readonly ChatMessage[]): void {
    const { imageGroups } = this.bursts;
    const shown = messages.flatMap((message) => {
      const burst = imageGroups.get(message._id);
      return burst ? this._membersOf(burst) : message;
    });
    for (const { _id, metadata } of shown) if (hasFile(metadata)) this._fetchFile(_id, metadata);
    this._makeStills(messages);
    for (const message of messages) void this.getAudioDuration(message);
    this._showMaps(messages);
  },

  /** Oldest first. */
  _membersOf(burst: readonly string[]): ChatMessage[] {
    const { sharingMessages } = this.state;
    const messages = this._listedById(sharingMessages.length > 0 ? sharingMessages : this.filteredMessages);
    return burst.flatMap((id) => messages.get(id) ?? []);
  },

  /** Maps are loaded when somebody looks at them. */
  _showMaps(messages: readonly ChatMessage[]): void {
    const { renderedMessageIds: seen } = this.state;
    const maps = messages.filter(({ _id, contentType }) => contentType === LOCATION && !seen.has(_id));
    if (maps.length === 0) return;
    this.setState(({ renderedMessageIds }) => ({
      renderedMessageIds: new Set([...renderedMessageIds, ...maps.map(({ _id }) => _id)]),
    }));
  },

  /** Once for each visit: a file that the phone may not fetch now isn't tried again with every scroll. */
  _fetchFile(id: string, metadata: FileMetadata): void {
    const transfer = metadata.transfer_id ?? id;
    if (this._fileViewKicked.has(transfer)) return;
    const { local_url, url } = metadata;
    const file = metadata as FileTransferMetadata;
    if (local_url?.endsWith('.asc')) void this.props.decryptFunc(file);
    else if (!local_url && url) this.props.autoDownloadFile(file, { viewport: true });
    else return;
    this._fileViewKicked.add(transfer);
  },
});

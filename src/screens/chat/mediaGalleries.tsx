import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import { ThumbnailGrid } from './bubbles/ThumbnailGrid';
import type { ThumbnailItem } from './bubbles/thumbnails';
import { chatOperations } from './chatOperations';
import { DeleteMediaModal } from './DeleteMediaModal';
import { SELECTION_BAR, SelectionBar } from './SelectionBar';

const selections = { image: 'imageGridSelected', video: 'videoGridSelected' } as const;

/** All pictures or all videos of a chat, in the place of the conversation. */
export const mediaGalleries = chatOperations({
  get _galleryKind(): 'image' | 'video' | null {
    const { messagesCategoryFilter: category } = this.props;
    return category === 'image' || category === 'video' ? category : null;
  },

  get _isGallery(): boolean {
    return this._galleryKind !== null;
  },

  /** Only what is listed: a period hides what was ticked before, and nobody means that any more. */
  _tickedInGallery(): readonly string[] {
    const kind = this._galleryKind;
    if (!kind) return [];
    const ticked = this.state[selections[kind]];
    return this._listedMessages().flatMap(({ _id }) => (ticked.includes(_id) ? [_id] : []));
  },

  renderGallery(): ReactNode {
    const { isLandscape, isTablet } = this.props;
    const isVideo = this._galleryKind === 'video';
    const ticked = this._tickedInGallery();
    return (
      <View style={styles.gallery}>
        <ThumbnailGrid
          key={this._galleryKind}
          what={isVideo ? 'video' : 'picture'}
          columns={isTablet || isLandscape ? 3 : 2}
          items={this._listedMessages().map(this._tileOf)}
          selectedIds={ticked}
          showFacts
          checkbox="top-left"
          bottomSpace={ticked.length > 0 ? SELECTION_BAR : 0}
          onPress={this._pressInGallery}
          onSelect={this._tickInGallery}
          onGoToDay={this._goToDayOfTile}
          onSeen={this._seenInGallery}
          onMissing={this._missingInGallery}
        />
        {ticked.length > 0 ? (
          <SelectionBar
            count={ticked.length}
            onDelete={this._askToDeleteTicked}
            onCancel={() => this._tickOnly([])}
            onShare={() => void this.shareSelectedMedia(ticked)}
          />
        ) : null}
      </View>
    );
  },

  /** While anything is ticked, taps tick more. */
  _pressInGallery(item: ThumbnailItem): void {
    const { id, message } = item;
    if (this._tickedInGallery().length > 0) this._tickInGallery(item);
    else if (!item.downloaded) this.downloadFile(message);
    else if (message.video) this.openVideoModal(message.video);
    else
      this._viewPictures(
        this._listedMessages().map(({ _id }) => _id),
        id,
      );
  },

  _tickInGallery({ id }: ThumbnailItem): void {
    const ticked = this._tickedInGallery();
    this._tickOnly(ticked.includes(id) ? ticked.filter((one) => one !== id) : [...ticked, id]);
  },

  _tickOnly(ids: readonly string[]): void {
    if (this._galleryKind === 'image') this.setState({ imageGridSelected: ids });
    else this.setState({ videoGridSelected: ids });
  },

  _goToDayOfTile({ message }: ThumbnailItem): void {
    this._goToChatOnDayOfItem(message);
  },

  _seenInGallery({ message }: ThumbnailItem): void {
    this.onViewableItemsChanged([message]);
  },

  /** The phone has freed its file, or another device of the user has it. */
  _missingInGallery({ message }: ThumbnailItem): void {
    if (message.video) this._stillIsMissing(message);
    else this.props.autoDownloadFile(message.metadata as FileTransferMetadata, { viewport: true });
  },

  _askToDeleteTicked(): void {
    this.setState({ pendingDelete: { kind: this._galleryKind ?? 'video', ids: this._tickedInGallery() } });
  },

  renderDeleteMediaModal(): ReactNode {
    return (
      <DeleteMediaModal
        deletion={this.state.pendingDelete}
        contact={this.props.selectedContact}
        onCancel={() => this.setState({ pendingDelete: null })}
        onDelete={this._deleteMedia}
      />
    );
  },

  _deleteMedia(isRemote: boolean): void {
    const { pendingDelete } = this.state;
    const { deleteFiles, selectedContact } = this.props;
    if (!pendingDelete) return;
    if (selectedContact && pendingDelete.ids.length > 0)
      void deleteFiles(selectedContact.uri, [...pendingDelete.ids], isRemote);
    this.setState({ pendingDelete: null });
    this._tickOnly([]);
  },
});

const styles = StyleSheet.create({ gallery: { flex: 1, minHeight: 0 } });

import type { ReactNode } from 'react';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { BubbleColors } from './bubbles/bubbleColors';
import type { ChatRow } from './bubbles/chatRow';
import type { MediaAction } from './bubbles/MediaLine';
import { mediaWidth, PictureBody, VideoBody } from './bubbles/PictureBody';
import { ThumbnailGrid } from './bubbles/ThumbnailGrid';
import { isFetched, type ThumbnailItem, thumbnailOf } from './bubbles/thumbnails';
import { chatOperations } from './chatOperations';
import { firstColumns, nextColumns } from './pictureBursts';
import { ratioOf } from './pictureRatios';
import { stillOf } from './videoStills';

/** Pictures and videos in their bubbles. */
export const mediaBubbles = chatOperations({
  renderMessageImage(row: ChatRow, caption: string, colors: BubbleColors): ReactNode {
    const { currentMessage: message, imageGroups, media, transferProgress } = row;
    const burst = imageGroups.get(message._id);
    if (burst) return this._renderBurst(row, burst, caption, colors);
    const actions: MediaAction[] = message.image
      ? [{ icon: 'fullscreen', label: 'Full screen', onPress: () => this.onImagePress(message) }]
      : message.metadata.url
        ? [{ icon: 'download', label: 'Download', onPress: () => this.onMessagePress(message) }]
        : [];
    return (
      <>
        <PictureBody
          source={message.image ?? null}
          width={mediaWidth(row.shortSide)}
          ratio={ratioOf(message, media?.ratios)}
          rotation={this._rotationOf(message)}
          isComing={isFetched(transferProgress[message._id])}
          onSize={(size) => this.recordImageAspect(message, size)}
        />
        {this._mediaLine(row, caption, colors, actions)}
      </>
    );
  },

  _renderBurst(row: ChatRow, burst: readonly string[], caption: string, colors: BubbleColors): ReactNode {
    const { currentMessage: first, media } = row;
    const isPreview = !!first.metadata.preview;
    const members = this._membersOf(burst);
    return (
      <>
        <ThumbnailGrid
          what="picture"
          width={mediaWidth(row.shortSide)}
          columns={media?.columns.get(first._id) ?? firstColumns(burst.length)}
          items={members.map((message) => this._tileOf(message))}
          selectedIds={media?.selected ?? []}
          showDelivery={!isPreview}
          onPress={this._pressTile}
          onSelect={isPreview ? undefined : this._tickPicture}
        />
        {this._mediaLine(row, caption, colors, [
          { icon: 'grid', label: 'Change grid', onPress: () => this.toggleGridSize(first._id) },
        ])}
      </>
    );
  },

  _tileOf(message: ChatMessage): ThumbnailItem {
    const source = message.video ? stillOf(message, this.state.videoMetaCache) : (message.image ?? null);
    return thumbnailOf(message, source, this._rotationOf(message), this.props.transferProgress[message._id]);
  },

  _tickPicture(item: ThumbnailItem): void {
    this.thumbnailSelectionChanged(null, item);
  },

  _pressTile({ id, message }: ThumbnailItem): void {
    if (!message.image) return this.downloadFile(message);
    const burst = this.bursts.imageGroups.get(this.bursts.groupOfImage.get(id) ?? '');
    this._viewPictures(burst ?? [id], id);
  },

  toggleGridSize(id: string): void {
    const count = this.bursts.imageGroups.get(id)?.length ?? 0;
    this.setState(({ thumbnailGridSize }) => ({
      thumbnailGridSize: new Map(thumbnailGridSize).set(id, nextColumns(count, thumbnailGridSize.get(id))),
    }));
  },

  renderMessageVideo(row: ChatRow, caption: string, colors: BubbleColors): ReactNode {
    const { currentMessage: message, media } = row;
    const play = (): void => this.openVideoModal(message.video!);
    return (
      <>
        <VideoBody
          still={stillOf(message, media?.stills)}
          width={mediaWidth(row.shortSide)}
          onPlay={play}
          onMissing={() => this._stillIsMissing(message)}
        />
        {this._mediaLine(row, caption, colors, [{ icon: 'fullscreen', label: 'Full screen', onPress: play }])}
      </>
    );
  },
});

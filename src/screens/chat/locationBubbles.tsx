import type { ReactNode } from 'react';
import type { ChatMessage } from '../../foundation/chatMessage';
import { FullScreenMap } from '../location/FullScreenMap';
import { LocationBubble } from '../location/LocationBubble';
import { bubbleContent, type RecordSources } from '../location/locationRecord';
import { type TrailPoint, trailOf } from '../location/locationTrail';
import { exportTrack, openTrackInMaps, type Track } from '../location/trackExport';
import type { BubbleColors } from './bubbles/bubbleColors';
import type { ChatRow } from './bubbles/chatRow';
import { chatOperations } from './chatOperations';

/** Shared places and ways. */
export const locationBubbles = chatOperations({
  renderLocationBubble({ currentMessage: message, hasBeenSeen }: ChatRow, colors: BubbleColors): ReactNode {
    const { message: shown, record, trail } = bubbleContent(this._recordSources(message));
    return (
      <LocationBubble
        currentMessage={shown}
        metadata={record}
        trail={trail}
        ownerName={this.props.myDisplayName}
        peerName={this._peerName()}
        ground={colors.ground}
        textColor={colors.text}
        isSeen={hasBeenSeen.has(message._id)}
        onLongPress={() => this.onLongMessagePress(message)}
        onOpenFullScreen={() => this._openFullScreenLocation(message, trail)}
      />
    );
  },

  _recordSources(message: ChatMessage): RecordSources {
    const { activeRemoteSharesByUri, localOwnerCoordsByMid, locationData } = this.props;
    return {
      message,
      records: locationData[message._id],
      ownPlace: localOwnerCoordsByMid[message._id],
      mirrorRole: activeRemoteSharesByUri[this._peerAddress()]?.role,
    };
  },

  _peerName(): string {
    return this.props.selectedContact?.name || this._peerAddress();
  },

  _openFullScreenLocation(fullScreenLocation: ChatMessage, fullScreenLocationTrail: readonly TrailPoint[]): void {
    this.props.setFullScreen(true);
    this.setState({ fullScreenLocation, fullScreenLocationTrail });
  },

  _closeFullScreenLocation(): void {
    this.props.setFullScreen(false);
    this.setState({ fullScreenLocation: null, fullScreenLocationTrail: [] });
  },

  renderFullScreenLocation(): ReactNode {
    const { fullScreenLocation: message, fullScreenLocationTrail } = this.state;
    if (!message) return null;
    return (
      <FullScreenMap
        {...this._recordSources(message)}
        captured={fullScreenLocationTrail}
        ownerName={this.props.myDisplayName}
        peerName={this._peerName()}
        insets={this.props.insets}
        onClose={this._closeFullScreenLocation}
      />
    );
  },

  _trackOf({ _id }: ChatMessage): Track {
    const { locationData, postSystemNotification: notify, selectedContact } = this.props;
    const owner = { name: selectedContact?.name, uri: this._peerAddress() };
    return { trail: trailOf(locationData[_id]), owner, notify };
  },

  _exportTrack(message: ChatMessage): Promise<void> {
    return exportTrack(this._trackOf(message));
  },

  _openTrackInMaps(message: ChatMessage): Promise<void> {
    return openTrackInMaps(this._trackOf(message));
  },
});

import { Component, type ReactNode } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { pressAndHold } from '../../../core/ui/pressAndHold';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { FILE } from '../../../foundation/contentTypes';
import { bodyKind, sharesLastLine } from './bodyKind';
import { type BubbleColors, bubbleColors } from './bubbleColors';
import { bubbleFacts, bubblePropsAreEqual } from './bubbleFacts';
import type { ChatRow } from './chatRow';
import { FailureMarks } from './FailureMarks';
import { Lock } from './Lock';
import { ReplyPreview } from './ReplyPreview';
import { TimeLine } from './TimeLine';

export interface BubbleProps extends ChatRow {
  renderMessageText(row: ChatRow, colors: BubbleColors): ReactNode;
  onPress(message: ChatMessage): void;
  onLongPress(message: ChatMessage): void;
  /** To the message that this one answers. */
  scrollToMessage(id: string): void;
  /** Left out where nothing can be sent again. */
  onResend?: (message: ChatMessage) => void;
}

/** One message. It is drawn again only when something changes that it shows. */
export class Bubble extends Component<BubbleProps> {
  /** Kept apart from the message, whose file record changes in place. */
  private drawn = bubbleFacts(this.props);

  override shouldComponentUpdate(next: BubbleProps): boolean {
    return !bubblePropsAreEqual(this.drawn, bubbleFacts(next));
  }

  override render(): ReactNode {
    const { currentMessage: message, onLongPress, onPress, onResend, palette, scrollToMessage, shortSide } = this.props;
    this.drawn = bubbleFacts(this.props);
    const { failed, isDimmed, isFocused, joinsNext, joinsPrevious, quoted, quotedPicture } = this.drawn;
    const colors = bubbleColors(message, palette);
    const isMine = message.direction !== 'incoming';
    const kind = bodyKind(message);
    if (kind === 'place') return this.drawMap(isMine, colors);
    const widest = Math.floor(0.85 * shortSide);
    const isMedia = kind === 'image' || kind === 'video';
    return (
      <View style={[styles.row, isMine && styles.mine, joinsNext && styles.joined]}>
        <Pressable
          role="group"
          aria-label={isMine ? 'Your message' : `Message from ${message.user.name}`}
          onPress={() => onPress(message)}
          {...pressAndHold(() => onLongPress(message))}
          style={[
            styles.bubble,
            { backgroundColor: colors.ground, maxWidth: widest },
            isMedia && styles.media,
            kind === 'audio' && [styles.sound, { borderColor: colors.shade, width: widest }],
            joinsPrevious && (isMine ? styles.mineBelow : styles.theirsBelow),
            joinsNext && (isMine ? styles.mineAbove : styles.theirsAbove),
            isFocused && styles.focused,
            isDimmed && styles.dimmed,
          ]}
        >
          {failed ? (
            <FailureMarks onResend={onResend && isMine && message.encrypted !== 3 ? () => onResend(message) : null} />
          ) : null}
          {quoted ? (
            <ReplyPreview
              message={quoted}
              picture={quotedPicture}
              colors={colors}
              onPress={() => scrollToMessage(quoted._id)}
            />
          ) : null}
          {this.props.renderMessageText(this.props, colors)}
          {this.drawFoot(isMine, colors)}
        </Pressable>
      </View>
    );
  }

  /** All touches are the map's, and it needs the whole width. */
  private drawMap(isMine: boolean, colors: BubbleColors): ReactNode {
    const { currentMessage: message, renderMessageText } = this.props;
    const { failed, isDimmed, isFocused } = this.drawn;
    return (
      <View style={[styles.row, isMine && styles.mine]}>
        <View
          role="group"
          aria-label={isMine ? 'Your message' : `Message from ${message.user.name}`}
          style={[
            styles.map,
            { backgroundColor: colors.ground },
            isFocused && styles.focused,
            isDimmed && styles.dimmed,
          ]}
        >
          {failed ? <FailureMarks onResend={null} /> : null}
          {renderMessageText(this.props, colors)}
          <View style={styles.mapFoot}>{this.drawFoot(isMine, colors)}</View>
        </View>
      </View>
    );
  }

  private drawFoot(isMine: boolean, colors: BubbleColors): ReactNode {
    const { currentMessage, peer } = this.props;
    const { lock } = this.drawn;
    const place = sharesLastLine(currentMessage) ? styles.lastLine : styles.below;
    return (
      <View style={[styles.foot, isMine ? styles.myFoot : styles.theirFoot, place]}>
        {lock ? <Lock lock={lock} isFile={currentMessage.contentType === FILE} isMine={isMine} /> : null}
        <TimeLine facts={this.drawn} peer={peer} color={colors.time} />
      </View>
    );
  }
}

const ROUND = 16;
const JOINED = 4;

const styles = StyleSheet.create({
  row: { alignItems: 'flex-start', marginBottom: 8, paddingHorizontal: 8 },
  mine: { alignItems: 'flex-end' },
  joined: { marginBottom: 2 },
  bubble: { paddingHorizontal: 12, paddingVertical: 6, borderRadius: ROUND, overflow: 'hidden', userSelect: 'none' },
  /** Pictures come close to its edge. */
  media: { paddingHorizontal: 4, paddingTop: 4 },
  sound: { borderWidth: 1, paddingHorizontal: 6 },
  map: { borderRadius: ROUND, overflow: 'hidden' },
  mapFoot: { paddingHorizontal: 12, paddingBottom: 6 },
  theirsBelow: { borderTopLeftRadius: JOINED },
  theirsAbove: { borderBottomLeftRadius: JOINED },
  mineBelow: { borderTopRightRadius: JOINED },
  mineAbove: { borderBottomRightRadius: JOINED },
  focused: { borderWidth: 2, borderColor: 'orange' },
  /** As under a black veil of 80 %, which would leave a bright seam around the bubble. */
  dimmed: { filter: 'brightness(0.2)' },
  foot: { alignItems: 'center', gap: 6, paddingHorizontal: 2 },
  myFoot: { flexDirection: 'row', justifyContent: 'flex-end' },
  theirFoot: { flexDirection: 'row-reverse' },
  lastLine: { position: 'absolute', right: 10, bottom: 5 },
  below: { marginTop: 2 },
});

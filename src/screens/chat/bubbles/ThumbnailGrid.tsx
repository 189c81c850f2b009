import { memo, type ReactElement, type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import { TouchMargin } from '../../../core/ui/TouchMargin';
import { phone } from '../../../platform/phone';
import { MessagePicture } from './MessagePicture';
import { deliveryMark, formatSize, formatTimestamp, type ThumbnailItem } from './thumbnails';

/** Screens that are drawn above and below what is seen. */
const AHEAD = 0.5;

interface TileSettings {
  what: 'picture' | 'video';
  /** When it was sent, and how large it is. */
  showFacts?: boolean;
  showDelivery?: boolean;
  checkbox?: 'top-left' | 'bottom-left';
  /** A tap fetches what isn't here yet. */
  onPress(item: ThumbnailItem): void;
  /** Absent where nothing can be ticked. */
  onSelect?: ((item: ThumbnailItem) => void) | undefined;
  onGoToDay?: ((item: ThumbnailItem) => void) | undefined;
  /** A tile has come into view. */
  onSeen?: ((item: ThumbnailItem) => void) | undefined;
  onMissing?: ((item: ThumbnailItem) => void) | undefined;
}

export interface ThumbnailGridProps extends TileSettings {
  items: readonly ThumbnailItem[];
  columns: number;
  selectedIds: readonly string[];
  /** Without one, it fills the width that there is, and scrolls. */
  width?: number;
  /** Free below the last tile. */
  bottomSpace?: number;
}

/** Square tiles, line by line. */
export function ThumbnailGrid({
  columns,
  items,
  selectedIds,
  width,
  bottomSpace = 0,
  ...tile
}: ThumbnailGridProps): ReactElement {
  const line = (number: number, side: number): ReactNode => (
    <View key={items[number * columns]!.id} style={[styles.line, { height: side }]}>
      {items.slice(number * columns, (number + 1) * columns).map((item, place) => (
        <Tile
          key={item.id}
          {...tile}
          item={item}
          number={number * columns + place + 1}
          side={side}
          isSelected={selectedIds.includes(item.id)}
        />
      ))}
    </View>
  );
  const lines = Math.ceil(items.length / columns);
  if (width === undefined) return <Scrolling lines={lines} columns={columns} bottomSpace={bottomSpace} line={line} />;
  const side = Math.floor((width + 1) / columns);
  return <View style={{ width }}>{Array.from({ length: lines }, (_, number) => line(number, side))}</View>;
}

interface ScrollingProps {
  lines: number;
  columns: number;
  bottomSpace: number;
  line(number: number, side: number): ReactNode;
}

/** Of thousands of lines, only those near the view exist. */
function Scrolling({ bottomSpace, columns, line, lines }: ScrollingProps): ReactElement {
  const [frame, setFrame] = useState(() => phone.window.size());
  const [passed, setPassed] = useState(0);
  const side = Math.floor((frame.width + 1) / columns);
  const seen = Math.ceil(frame.height / side);
  const ahead = Math.ceil(AHEAD * seen);
  const first = Math.max(0, Math.min(passed, lines - seen) - ahead);
  const end = Math.min(lines, passed + seen + 1 + ahead);
  return (
    <ScrollView
      style={styles.scroller}
      showsVerticalScrollIndicator={false}
      scrollEventThrottle={1}
      onLayout={({ nativeEvent: { layout } }) =>
        layout.width > 0 && setFrame({ width: layout.width, height: layout.height })
      }
      onScroll={({ nativeEvent }) => setPassed(Math.max(0, Math.floor(nativeEvent.contentOffset.y / side)))}
    >
      <View style={{ height: first * side }} />
      {Array.from({ length: Math.max(0, end - first) }, (_, place) => line(first + place, side))}
      <View style={{ height: (lines - end) * side + bottomSpace }} />
    </ScrollView>
  );
}

interface TileProps extends TileSettings {
  item: ThumbnailItem;
  number: number;
  side: number;
  isSelected: boolean;
}

const shown = ({
  item: { coming, downloaded, id, message, rotation, source, isComing },
  isSelected,
  number,
  side,
}: TileProps): string =>
  [id, source, rotation, downloaded, coming, deliveryMark(message), isSelected, number, side, isComing].join(' ');

const Tile = memo(
  function Tile(props: TileProps): ReactElement {
    const { checkbox = 'bottom-left', isSelected, item, number, onGoToDay, onPress, onSelect, side, what } = props;
    const { id, message, rotation, source } = item;
    const seen = useEffectEvent(() => props.onSeen?.(item));
    useEffect(() => seen(), [id]);
    const mark = props.showDelivery ? deliveryMark(message) : null;
    const { filesize } = message.metadata;
    const size = { width: side, height: side };
    return (
      <View style={[styles.tile, size]}>
        {source ? (
          <MessagePicture
            key={String(item.isComing)} // what was fetched has the name of what was missing
            source={source}
            style={[size, { transform: [{ rotate: `${rotation}deg` }] }]}
            onMissing={() => props.onMissing?.(item)}
          />
        ) : null}
        {props.showFacts ? (
          <Text style={[styles.badge, styles.topRight]}>{formatTimestamp(message.createdAt)}</Text>
        ) : null}
        <Transfer item={item} isVideo={what === 'video'} />
        <Pressable
          role="button"
          aria-label={`${what === 'video' ? 'Video' : 'Picture'} ${number}`}
          onPress={() => onPress(item)}
          style={({ pressed }) => [StyleSheet.absoluteFill, pressed && styles.pressed]}
        />
        {props.showFacts && filesize !== undefined ? (
          <Text style={[styles.badge, styles.bottomLeft]}>{formatSize(filesize)}</Text>
        ) : null}
        {onSelect ? (
          <Pressable
            role="checkbox"
            aria-checked={isSelected}
            aria-label={`Select ${what} ${number}`}
            onPress={() => onSelect(item)}
            style={[
              styles.box,
              checkbox === 'top-left' ? styles.topLeft : styles.bottomLeft,
              isSelected && styles.ticked,
            ]}
          >
            <TouchMargin by={8} />
            {isSelected ? <Text style={styles.tick}>✓</Text> : null}
          </Pressable>
        ) : null}
        {mark ? <Text style={[styles.badge, styles.bottomRight, { color: markColors[mark] }]}>{mark}</Text> : null}
        {onGoToDay ? (
          <Pressable
            role="button"
            aria-label={`Show ${what} ${number} in the chat`}
            onPress={() => onGoToDay(item)}
            style={[styles.jump, styles.bottomRight]}
          >
            <TouchMargin by={6} />
            <Icon name="message-text-outline" size={14} color="white" />
          </Pressable>
        ) : null}
      </View>
    );
  },
  (before, now) => shown(before) === shown(now) && before.onPress === now.onPress,
);

const markColors = { '🕓': 'white', '✓': 'white', '✓✓': '#4CE07C', '✕': '#FF6B5E' };

function Transfer({
  isVideo,
  item: { coming, downloaded },
}: {
  item: ThumbnailItem;
  isVideo: boolean;
}): ReactElement | null {
  const isComing = coming !== false;
  if (downloaded && !isVideo) return null;
  return (
    <View style={styles.middle}>
      <View style={[styles.disc, isComing && styles.largeDisc]}>
        {isComing ? <ActivityIndicator size={22} color="white" /> : null}
        {isComing && coming !== null ? <Text style={styles.progress}>{`${coming}%`}</Text> : null}
        {isComing ? null : <Icon name={downloaded ? 'play' : 'cloud-download'} size={26} color="white" />}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  scroller: { flex: 1 },
  line: { flexDirection: 'row' },
  tile: { borderRadius: 8, overflow: 'hidden', backgroundColor: 'rgba(127,127,127,0.25)' },
  pressed: { backgroundColor: 'rgba(0,0,0,0.2)' },
  badge: {
    position: 'absolute',
    paddingHorizontal: 5,
    borderRadius: 7,
    overflow: 'hidden',
    color: 'white',
    backgroundColor: 'rgba(0,0,0,0.5)',
    fontSize: 11,
    lineHeight: 16,
    letterSpacing: 0,
    pointerEvents: 'none',
  },
  topLeft: { top: 5, left: 5 },
  topRight: { top: 5, right: 5 },
  bottomLeft: { bottom: 5, left: 5 },
  bottomRight: { bottom: 5, right: 5 },
  middle: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center', pointerEvents: 'none' },
  disc: {
    width: 44,
    height: 44,
    borderRadius: 28,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
  largeDisc: { width: 56, height: 56 },
  progress: { color: 'white', fontSize: 10, lineHeight: 12, letterSpacing: 0 },
  box: {
    position: 'absolute',
    width: 22,
    height: 22,
    borderRadius: 5,
    borderWidth: 1.5,
    borderColor: 'white',
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.4)',
  },
  ticked: { backgroundColor: '#1E88E5' },
  tick: { color: 'white', fontSize: 14, lineHeight: 16, fontWeight: '700' },
  jump: {
    position: 'absolute',
    width: 24,
    height: 24,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
});

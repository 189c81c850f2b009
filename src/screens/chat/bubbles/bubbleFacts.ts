import { type ChatMessage, isPendingInlineImage } from '../../../foundation/chatMessage';
import { LOCATION } from '../../../foundation/contentTypes';
import { ratioOf } from '../pictureRatios';
import { stillOf } from '../videoStills';
import type { ChatRow } from './chatRow';
import { type LockKind, lockOf } from './Lock';
import { ticks, timeLine } from './messageTime';
import { deliveryMark } from './thumbnails';
import { transferView } from './transferView';

/** Everything that a bubble shows and that can change while it is on the screen. */
export interface BubbleFacts {
  palette: ChatRow['palette'];
  shortSide: number;
  text: string;
  /** Empty when it was taken away. */
  label: string | null;
  image: string;
  video: string;
  audio: string;
  /** The message that it answers. */
  quoted: ChatMessage | null;
  stage: string;
  progress: number;
  /** Not on this phone yet. */
  isAway: boolean;
  /** Of a file; of a text only the open one. */
  lock: LockKind | null;
  time: string;
  ticks: string;
  /** How many percent of a voice message the other side has heard. */
  heard: number;
  /** Of a picture, a burst of them or a video: how it is drawn, and how far each one has come. */
  media: string;
  /** Of the quoted message, when it shows one. */
  quotedPicture: string | null;
  failed: boolean;
  pinned: boolean;
  fullSize: boolean;
  isFocused: boolean;
  isDimmed: boolean;
  /** What a map is drawn from; of other messages nothing. */
  places: ChatRow['locationData'][string] | null;
  ownPlace: ChatRow['localOwnerCoordsByMid'][string] | null;
  shares: ChatRow['shareRows'] | null;
  /** Who is on it, and whether it is there yet. */
  mapState: string;
  /** Messages of one side and one day stand together. */
  joinsPrevious: boolean;
  joinsNext: boolean;
}

export function bubbleFacts(row: ChatRow): BubbleFacts {
  const { currentMessage: message, focusedMessageId, mediaLabels, palette, replyTargetId, transferProgress } = row;
  const { _id: id, audio, consumed, direction, failed, image, metadata, pinned, text, video } = message;
  const transfer = transferView(message, transferProgress[id]);
  const quoted = quotedBy(row);
  return {
    palette,
    shortSide: row.shortSide,
    text: text ?? '',
    label: metadata.label || (mediaLabels.get(id) ?? null),
    image: image ?? '',
    video: video ?? '',
    audio: audio ?? '',
    quoted,
    quotedPicture: quoted && (quoted.image || stillOf(quoted, row.media?.stills)),
    stage: transfer?.stage ?? '',
    progress: transfer?.share ?? 0,
    isAway: !metadata.local_url,
    lock: lockOf(row),
    time: timeLine(row),
    ticks: ticks(row),
    heard: direction === 'outgoing' ? (consumed ?? 0) : 0,
    media: mediaState(row),
    failed: !!failed,
    pinned: !!pinned,
    fullSize: !!metadata.preview && row.fullSize,
    isFocused: focusedMessageId === id,
    isDimmed: replyTargetId !== null && replyTargetId !== id,
    ...mapFacts(row),
    joinsPrevious: areTogether(message, row.previousMessage),
    joinsNext: areTogether(message, row.nextMessage),
  };
}

function mediaState({ currentMessage: message, imageGroups, media, messagesById, transferProgress }: ChatRow): string {
  const { _id: id, image, video } = message;
  const burst = imageGroups.get(id);
  if (video) return stillOf(message, media?.stills) ?? '';
  if (!image && !burst && !isPendingInlineImage(message)) return '';
  if (!burst) return `${ratioOf(message, media?.ratios)} ${media?.rotations.get(id)}`;
  const tiles = burst.map((one) => {
    const member = messagesById.get(one);
    const facts = [media?.selected.includes(one), media?.rotations.get(one), transferProgress[one]?.progress];
    return `${one} ${member?.image} ${member && deliveryMark(member)} ${facts.join(' ')}`;
  });
  return [media?.columns.get(id), ...tiles].join('\n');
}

type MapFacts = Pick<BubbleFacts, 'places' | 'ownPlace' | 'shares' | 'mapState'>;
const noMap: MapFacts = { places: null, ownPlace: null, shares: null, mapState: '' };

function mapFacts({ currentMessage: { _id, contentType }, hasBeenSeen, mirrorRole, names, ...row }: ChatRow): MapFacts {
  if (contentType !== LOCATION) return noMap;
  return {
    places: row.locationData[_id] ?? null,
    ownPlace: row.localOwnerCoordsByMid[_id] ?? null,
    shares: row.shareRows,
    mapState: `${mirrorRole} ${hasBeenSeen.has(_id)} ${names}`,
  };
}

const isGone = (_drawn: unknown, now: unknown): boolean => !now;
const isBack = (drawn: number, now: number): boolean => now > 0 && now < drawn;

/** What a bubble needn't follow: contents that go for a moment, and figures that step back. */
const flickers: { [Name in keyof BubbleFacts]?: (drawn: BubbleFacts[Name], now: BubbleFacts[Name]) => boolean } = {
  text: isGone,
  label: (_drawn, now) => now === null,
  image: isGone,
  video: isGone,
  audio: isGone,
  progress: isBack,
  heard: isBack,
};

/** Whether what is drawn can stay. One thing that flickers doesn't hide another that has changed. */
export function bubblePropsAreEqual(drawn: BubbleFacts, now: BubbleFacts): boolean {
  return (Object.keys(now) as (keyof BubbleFacts)[]).every((name) => isKept(name, drawn, now));
}

function isKept<Name extends keyof BubbleFacts>(name: Name, drawn: BubbleFacts, now: BubbleFacts): boolean {
  return drawn[name] === now[name] || !!flickers[name]?.(drawn[name], now[name]);
}

/** Answers stand without their question while a filter hides it, and in a list by size. */
function quotedBy({ currentMessage, messagesById, orderBy, quotedById, replyMessages }: ChatRow): ChatMessage | null {
  const answered = orderBy === 'size' ? undefined : replyMessages.get(currentMessage._id);
  if (answered === undefined) return null;
  return messagesById.get(answered) ?? quotedById.get(answered) ?? null;
}

/** Of one side and one day: they stand close, and who wrote them is said once. */
export function areTogether(message: ChatMessage, other: ChatMessage | null): boolean {
  return (
    !!other &&
    !other.system &&
    other.direction === message.direction &&
    other.user._id === message.user._id &&
    other.createdAt.toDateString() === message.createdAt.toDateString()
  );
}

import { memo, type ReactElement, useContext, useMemo, useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { darkMode } from '../../core/ui/darkMode';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';
import { pressAndHold } from '../../core/ui/pressAndHold';
import { useWindowSize } from '../../core/ui/screen';
import type { ChatMessage } from '../../foundation/chatMessage';
import { isPlace } from '../../location/geoUtils';
import type { LocationFix } from '../../location/payload';
import type { Insets } from '../../platform/app';
import { phone } from '../../platform/phone';
import {
  distanceLines,
  factsNow,
  isExpired,
  isMeetUp,
  isOver,
  type ShareFacts,
  statusOf,
  titleOf,
} from './bubbleTexts';
import { LocationSharingContext } from './LocationSharingContext';
import { type LocationBubbleRecord, type SeenPlaces, seenPlaces } from './locationRecord';
import type { TrailPoint } from './locationTrail';
import { MapControls } from './MapControls';
import { openInMaps, placeToOpen } from './mapLinks';
import { _isDarkColor, _toRgba, formatDistance, initialsFromName, radiusText } from './mapTexts';
import { pointText } from './pointText';
import { type MapTarget, StaticMap } from './StaticMap';
import {
  centroid,
  clampZoom,
  DEFAULT_ZOOM,
  MAP_HEIGHT,
  MAP_WIDTH,
  metersPerPixel,
  pickZoomToFitPoints,
} from './tileGeometry';
import { TrackScrubber } from './TrackScrubber';
import { useMapView } from './useMapView';

export interface LocationBubbleProps {
  currentMessage: ChatMessage;
  /** What it shows, if not the message's own record. */
  metadata?: LocationBubbleRecord;
  trail?: readonly TrailPoint[];
  /** The user. */
  ownerName: string;
  /** The contact. */
  peerName: string;
  /** Of the bubble around it. */
  ground?: string;
  textColor?: string;
  /** The map waits until somebody looks. */
  isSeen?: boolean;
  fullScreen?: boolean;
  insets?: Partial<Insets>;
  onLongPress?(message: ChatMessage): void;
  onOpenFullScreen?(): void;
}

const noTrail: readonly TrailPoint[] = [];
/** Around the map, on each side. */
const PADDING = 8;
/** Of the banner across the foot of the map. */
const BANNER = 24;
const LONG_PRESS_MS = 300;
/** What a full screen leaves for texts and buttons, if it is higher than wide. */
const AROUND_MAP = 220;
/** Its buttons are larger, and nobody should stand under one. */
const LARGE_MARGIN = 65;

interface Size {
  width: number;
  height: number;
}

/** In a chat the map shrinks where it doesn't fit; a phone on its side has no room for a high one. */
function mapSize(
  window: Size,
  fullScreen: boolean,
  { bottom = 0, left = 0, right = 0, top = 0 }: Partial<Insets>,
): Size {
  if (!fullScreen) return { width: Math.min(MAP_WIDTH, window.width - 4 * PADDING), height: MAP_HEIGHT };
  const [least, around] = window.width > window.height ? [160, 160] : [280, AROUND_MAP];
  return {
    width: Math.max(280, Math.floor(window.width - left - right - 2 * PADDING)),
    height: Math.max(least, Math.floor(window.height - top - bottom - around)),
  };
}

/** The last position that could be read. */
function useLastFix(value: LocationFix | undefined): LocationFix | null {
  const [last, setLast] = useState<LocationFix | null>(null);
  const fix = isPlace(value) ? value : last;
  if (fix !== last) setLast(fix);
  return fix;
}

/** A shared place, a way or a meeting: on a map that can be turned, with what is known of it. */
export const LocationBubble = memo(function LocationBubble(props: LocationBubbleProps): ReactElement | null {
  const { currentMessage: message, fullScreen = false, insets = {}, isSeen = true, trail = noTrail } = props;
  const given = props.metadata ?? (message.metadata as unknown as LocationBubbleRecord);
  const fix = useLastFix(given.value);
  const size = mapSize(useWindowSize(), fullScreen, insets);
  const view = useMapView();
  const [isStopped, setStopped] = useState(false);
  const sharing = useContext(LocationSharingContext);

  const isIncoming = message.direction === 'incoming';
  const record = fix && fix !== given.value ? { ...given, value: fix } : given;
  const places = seenPlaces(record, isIncoming);
  const isMeeting = isMeetUp(record);
  const way = isMeeting ? noTrail : trail;
  const points = useFitPoints(record, way);
  const { height, width } = size;
  const fitted = useMemo(
    () =>
      points.length > 1
        ? pickZoomToFitPoints(points, fullScreen ? LARGE_MARGIN : undefined, width, height, centroid(points))
        : DEFAULT_ZOOM,
    [points, fullScreen, width, height],
  );
  if (!fix && !isPlace(record.peerCoords)) return null;

  const zoom = view.zoom === null ? fitted : clampZoom(view.zoom);
  const palette = darkMode.getTheme();
  const text = (!fullScreen && props.textColor) || palette.textPrimary;
  const faded = _toRgba(text);
  const isDark = fullScreen || !props.ground ? palette.isDark : _isDarkColor(props.ground);
  const facts = factsNow({ record, isIncoming, isLastKnown: fix !== given.value, isStopped });
  const hold = (): void => props.onLongPress?.(message);
  const stop = stopOf(facts, isMeeting, sharing);
  const toOpen = placeToOpen(record);
  return (
    <View style={[styles.card, { width: size.width + 2 * PADDING }]}>
      <Pressable role="group" aria-label="Shared location" delayLongPress={LONG_PRESS_MS} {...pressAndHold(hold)}>
        {isSeen ? (
          <BubbleMap {...props} record={record} places={places} way={way} view={view} zoom={zoom} size={size} />
        ) : (
          <View style={[styles.waiting, size]}>
            <ActivityIndicator size="small" color="#667781" />
          </View>
        )}
        {places.hidden ? <Banner width={size.width} top={size.height - BANNER} radius={places.hidden.radius} /> : null}
        <View style={styles.line}>
          <Text numberOfLines={1} style={[styles.title, { color: text }]}>
            {titleOf(facts)}
          </Text>
          <Text style={[styles.small, { color: faded }]}>{scaleText(points, zoom, size.width)}</Text>
        </View>
        {distanceLines(facts, places).map((line) => (
          <Text key={line} numberOfLines={1} style={[styles.small, { color: faded }]}>
            {line}
          </Text>
        ))}
        <Text style={[styles.source, { color: text }]}>© OpenStreetMap contributors</Text>
      </Pressable>
      {isSeen ? (
        <View style={styles.controls}>
          <MapControls
            view={view}
            zoom={zoom}
            fitted={fitted}
            targets={targetsOf(record, places)}
            {...size}
            isLarge={fullScreen}
            raisedBy={places.hidden ? BANNER : 0}
            onOpenFullScreen={fullScreen ? undefined : props.onOpenFullScreen}
          />
        </View>
      ) : null}
      {way.length > 1 ? (
        <TrackScrubber
          trail={way}
          scrub={view.scrub}
          onScrub={view.scrubTo}
          onShare={(point) => void sharePoint(point)}
          width={size.width}
          isDark={isDark}
          textColor={text}
          fadedColor={faded}
        />
      ) : null}
      <View style={styles.footer}>
        {fullScreen ? (
          <View style={styles.button} />
        ) : (
          <FooterButton icon="menu" label="Message options" color={text} onPress={hold} />
        )}
        {stop ? (
          <Pressable
            role="button"
            aria-label="Stop sharing location"
            onPress={() => {
              setStopped(true);
              stop();
            }}
            style={({ pressed }) => [styles.stop, pressed && styles.pressed]}
          >
            <Icon name="map-marker-off" size={18} color="white" />
            <Text style={styles.stopText}>Stop sharing</Text>
          </Pressable>
        ) : (
          <Text role="status" numberOfLines={1} style={[styles.status, { color: faded }]}>
            {statusOf(facts)}
          </Text>
        )}
        {toOpen ? (
          <FooterButton
            icon="map-search-outline"
            label="Open shared location in Maps"
            color={text}
            onPress={() => void openInMaps(toOpen)}
          />
        ) : (
          <View style={styles.button} />
        )}
      </View>
    </View>
  );
});

interface BubbleMapProps extends LocationBubbleProps {
  record: LocationBubbleRecord;
  places: SeenPlaces;
  way: readonly TrailPoint[];
  view: ReturnType<typeof useMapView>;
  zoom: number;
  size: Size;
}

function BubbleMap({ record, places, size, view, way, zoom, ...props }: BubbleMapProps): ReactElement {
  const isIncoming = props.currentMessage.direction === 'incoming';
  const [user, contact] = [initialsFromName(props.ownerName), initialsFromName(props.peerName)];
  const { hidden, owner, peer } = places;
  const { destination, peerStartCoords, startCoords, value } = record;
  const scrubbed = view.scrub === null ? undefined : way[view.scrub];
  return (
    <StaticMap
      latitude={owner?.latitude}
      longitude={owner?.longitude}
      peerLatitude={peer?.latitude}
      peerLongitude={peer?.longitude}
      destinationLatitude={destination?.latitude}
      destinationLongitude={destination?.longitude}
      startLatitude={startCoords?.latitude}
      startLongitude={startCoords?.longitude}
      peerStartLatitude={peerStartCoords?.latitude}
      peerStartLongitude={peerStartCoords?.longitude}
      fallbackCenterLatitude={value?.latitude}
      fallbackCenterLongitude={value?.longitude}
      circleCenterLatitude={hidden?.center.latitude}
      circleCenterLongitude={hidden?.center.longitude}
      circleRadiusMeters={hidden?.radius}
      trail={way}
      scrubLatitude={scrubbed?.latitude}
      scrubLongitude={scrubbed?.longitude}
      ownerInitials={isIncoming ? contact : user}
      peerInitials={isIncoming ? user : contact}
      swapAvatarColors={isIncoming}
      zoom={zoom}
      focusOnTarget={view.focus}
      panX={view.pan.x}
      panY={view.pan.y}
      mapWidth={size.width}
      mapHeight={size.height}
    />
  );
}

/** All that is to be in view. The same list until it changes: ways may be long. */
function useFitPoints(
  { destination, localOwnerCoords, peerCoords, peerStartCoords, startCoords, value }: LocationBubbleRecord,
  way: readonly TrailPoint[],
): readonly { latitude: number; longitude: number }[] {
  return useMemo(
    () => [value, peerCoords, destination, localOwnerCoords, startCoords, peerStartCoords, ...way].filter(isPlace),
    [value, peerCoords, destination, localOwnerCoords, startCoords, peerStartCoords, way],
  );
}

/** "⟷ 1.2 km": how wide the map is. */
function scaleText(points: readonly { latitude: number }[], zoom: number, width: number): string {
  const latitude = points.reduce((sum, point) => sum + point.latitude, 0) / (points.length || 1);
  return `⟷ ${formatDistance(metersPerPixel(latitude, zoom) * width)}`;
}

const targetsOf = ({ destination }: LocationBubbleRecord, { owner, peer }: SeenPlaces): MapTarget[] => [
  ...(peer ? (['peer'] as const) : []),
  ...(isPlace(destination) ? (['destination'] as const) : []),
  ...(owner ? (['owner'] as const) : []),
];

type Sharing = React.ContextType<typeof LocationSharingContext>;

/** Null for what the user doesn't share, or no longer. */
function stopOf(facts: ShareFacts, meet: boolean, sharing: Sharing): (() => void) | null {
  const { messageId: sessionId, one_shot, uri } = facts.record;
  const isMine = meet || !facts.isIncoming;
  if (!sharing || !uri || !sessionId || one_shot || !isMine || isOver(facts) || isExpired(facts)) return null;
  if (!sharing.hasStoppableSessionForBubble(uri, sessionId, meet)) return null;
  return () => sharing.stopLocationSharing(uri, { sessionId, meet, reason: 'user' });
}

async function sharePoint(point: TrailPoint): Promise<void> {
  await phone.sharing
    .share({ message: pointText(point) })
    .catch((error: Error) => console.log('[location] scrub share failed', error.message));
}

const Banner = ({ radius, top, width }: { radius: number; top: number; width: number }): ReactElement => (
  <View style={[styles.banner, { top, width }]}>
    <Text numberOfLines={1} style={styles.bannerText}>{`📍 Move ${radiusText(radius)} to share your location`}</Text>
  </View>
);

interface FooterButtonProps {
  icon: IconName;
  label: string;
  color: string;
  onPress(): void;
}

const FooterButton = ({ color, icon, label, onPress }: FooterButtonProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.button, pressed && styles.pressed]}
  >
    <Icon name={icon} size={22} color={color} />
  </Pressable>
);

const styles = StyleSheet.create({
  card: { padding: PADDING, paddingBottom: 0, userSelect: 'none' },
  controls: { position: 'absolute', left: PADDING, top: PADDING, pointerEvents: 'box-none' },
  waiting: { alignItems: 'center', justifyContent: 'center', borderRadius: 8, backgroundColor: '#e9ecef' },
  banner: {
    position: 'absolute',
    height: BANNER,
    justifyContent: 'center',
    borderBottomLeftRadius: 8,
    borderBottomRightRadius: 8,
    backgroundColor: 'rgba(0,0,0,0.55)',
    pointerEvents: 'none',
  },
  bannerText: { fontSize: 11, lineHeight: 15, textAlign: 'center', color: 'white' },
  line: { flexDirection: 'row', alignItems: 'baseline', justifyContent: 'space-between', gap: 8, marginTop: 6 },
  title: { flexShrink: 1, fontSize: 14, lineHeight: 19, fontWeight: '600' },
  small: { fontSize: 12, lineHeight: 17 },
  source: { fontSize: 8, lineHeight: 12, opacity: 0.35 },
  footer: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', minHeight: 44 },
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.6 },
  stop: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 36,
    paddingHorizontal: 12,
    borderRadius: 18,
    backgroundColor: '#d9534f',
  },
  stopText: { fontSize: 14, lineHeight: 18, fontWeight: '600', color: 'white' },
  status: { flexShrink: 1, fontSize: 13, lineHeight: 18, textAlign: 'center' },
});

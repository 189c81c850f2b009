import { type ReactElement, useContext, useEffect, useEffectEvent, useRef, useState } from 'react';
import { type GestureResponderEvent, Modal, Pressable, StyleSheet, View, type ViewStyle } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useFileUrl } from './fileUrl';
import { Icon } from './Icon';
import { Picture } from './Picture';
import { RoundControl } from './RoundControl';
import { fingersAreOurs } from './fingersAreOurs';
import { useBackButton, useBelongings, useWindowSize } from './screen';
import { atRest, type Hold, type Place, held, type Touch, whereLetGo, zoomedAt } from './zoomGestures';

/** A download that says nothing for so long: the picture is tried again. */
const FETCHING_MS = 12_000;
/** A second tap within this time enlarges the picture; else the first one closes it. */
const DOUBLE_TAP_MS = 250;

export interface ViewedPicture {
  id: string;
  /** A file's path or address; null while it isn't on the phone. */
  source: string | null;
  /** Degrees. */
  rotation: number;
  isComing: boolean;
  /** The server may still have it. */
  canFetch: boolean;
}

export interface ZoomViewerProps {
  pictures: readonly ViewedPicture[];
  /** The id of the first one to be seen. */
  startAt: string;
  onFetch(id: string): void;
  /** With the degrees of those that were turned. */
  onClose(turned: ReadonlyMap<string, number>): void;
}

/** Pictures as large as the screen, one beside the other. */
export function ZoomViewer({ onClose, onFetch, pictures, startAt }: ZoomViewerProps): ReactElement {
  const { height, width } = useWindowSize();
  const insets = useContext(SafeAreaInsetsContext);
  const owned = useBelongings();
  // By its id: others may come or go while somebody looks.
  const [current, setCurrent] = useState(startAt);
  const [place, setPlace] = useState<Place>(atRest);
  const [isHeld, setHeld] = useState(false);
  const [turned, setTurned] = useState<ReadonlyMap<string, number>>(new Map());
  const hold = useRef<Hold | null>(null);
  const begin = useRef(atRest);
  const closing = useRef<(() => void) | null>(null);
  const index = pictures.findIndex(({ id }) => id === current);

  const close = (): void => {
    const changed = pictures.filter(({ id, rotation }) => (turned.get(id) ?? rotation) !== rotation);
    onClose(new Map(changed.map(({ id }) => [id, turned.get(id)!])));
  };
  useBackButton(true, close);
  const lost = useEffectEvent(() => {
    closing.current?.();
    close();
  });
  useEffect(() => {
    if (index < 0) lost();
  }, [index]);

  const go = (step: number): void => {
    const next = pictures[index + step];
    if (next) setCurrent(next.id);
    setPlace(atRest);
  };
  const tapped = (): void => {
    if (closing.current) {
      closing.current();
      closing.current = null;
      return setPlace(place.scale > 1 ? atRest : { scale: 2.5, x: 0, y: 0 });
    }
    closing.current = owned.after(DOUBLE_TAP_MS, () => {
      closing.current = null;
      close();
    });
  };
  const touched = (event: GestureResponderEvent): void => {
    begin.current = place;
    hold.current = { place, touches: touchesOf(event) };
    setHeld(true);
  };
  const moved = (event: GestureResponderEvent): void => {
    const touches = touchesOf(event);
    // Another finger: the picture goes on from where it is.
    if (!hold.current || touches.length !== hold.current.touches.length) hold.current = { place, touches };
    else setPlace(held(hold.current, touches));
  };
  const released = (): void => {
    hold.current = null;
    setHeld(false);
    const meant = whereLetGo(place, begin.current, { width, height });
    if (meant === 'tap') tapped();
    else if (meant === 'close') close();
    else if (meant === 'next') go(1);
    else if (meant === 'previous') go(-1);
    else setPlace(meant);
  };
  const pressed = ({ key }: { key: string }): void => {
    if (key === 'ArrowRight') go(1);
    if (key === 'ArrowLeft') go(-1);
  };

  const sideways = place.scale === 1 ? place.x : 0;
  const glides = { transitionProperty: 'transform', transitionDuration: isHeld ? '0ms' : '200ms' } as ViewStyle;
  const around = pictures.slice(Math.max(0, index - 1), index + 2);
  return (
    <Modal animationType="fade" onRequestClose={close}>
      <View style={styles.page} {...{ onKeyDown: pressed }}>
        <View
          style={[styles.whole, fingersAreOurs]}
          onStartShouldSetResponder={() => true}
          onMoveShouldSetResponder={() => true}
          onResponderTerminationRequest={() => false}
          onResponderGrant={touched}
          onResponderMove={moved}
          onResponderRelease={released}
          onResponderTerminate={released}
          {...{ onWheel: ({ deltaY }: { deltaY: number }) => setPlace((now) => zoomedAt(now, deltaY)) }}
        >
          <View style={[styles.whole, glides, { transform: [{ translateX: sideways - index * width }] }]}>
            {around.map((picture) => {
              const isCurrent = picture.id === current;
              const { scale, x, y } = isCurrent ? place : atRest;
              const moving = [{ translateX: scale > 1 ? x : 0 }, { translateY: y }, { scale }];
              return (
                <View
                  key={picture.id}
                  style={[
                    styles.picture,
                    { width, height, left: pictures.indexOf(picture) * width, transform: moving },
                  ]}
                >
                  <Page picture={picture} degrees={turned.get(picture.id) ?? picture.rotation} onFetch={onFetch} />
                </View>
              );
            })}
          </View>
        </View>
        <RoundControl
          icon="close"
          label="Close picture"
          onPress={close}
          style={{ top: 12 + (insets?.top ?? 0), left: 12 }}
        />
        <RoundControl
          icon="rotate-left"
          label="Turn picture"
          onPress={() => {
            const degrees = turned.get(current) ?? pictures[index]?.rotation ?? 0;
            setTurned(new Map(turned).set(current, (degrees + 90) % 360));
          }}
          style={{ bottom: 20 + (insets?.bottom ?? 0), right: 16 }}
        />
      </View>
    </Modal>
  );
}

interface PageProps {
  picture: ViewedPicture;
  degrees: number;
  onFetch(id: string): void;
}

function Page({ degrees, onFetch, picture }: PageProps): ReactElement {
  const { canFetch, id, isComing, source } = picture;
  const owned = useBelongings();
  const [attempt, setAttempt] = useState({ number: 0, isComing });
  const [isAsked, setAsked] = useState(false);
  // What was fetched has the name of what was missing.
  if (attempt.isComing !== isComing) setAttempt({ number: attempt.number + (isComing ? 0 : 1), isComing });
  const fetch = (): void => {
    setAsked(true);
    onFetch(id);
    owned.after(FETCHING_MS, () => {
      setAsked(false);
      setAttempt((last) => ({ ...last, number: last.number + 1 }));
    });
  };
  const missing = <Missing isComing={isComing || isAsked} onFetch={canFetch ? fetch : null} />;
  return source ? (
    <Whole key={`${source} ${attempt.number}`} source={source} degrees={degrees}>
      {missing}
    </Whole>
  ) : (
    missing
  );
}

/** Turned on its side, a picture may be as wide as the screen is high. */
function Whole({
  children,
  degrees,
  source,
}: {
  source: string;
  degrees: number;
  children: ReactElement;
}): ReactElement {
  const { height, width } = useWindowSize();
  const { failed, isMissing, url } = useFileUrl(source);
  if (isMissing) return children;
  const [wide, high] = degrees % 180 === 0 ? [width, height] : [height, width];
  return (
    <Picture
      aria-label="Photo"
      address={url ?? ''}
      resizeMode="contain"
      onError={url ? failed : undefined}
      style={{
        position: 'absolute',
        left: (width - wide) / 2,
        top: (height - high) / 2,
        width: wide,
        height: high,
        transform: [{ rotate: `${degrees}deg` }],
      }}
    />
  );
}

function Missing({ isComing, onFetch }: { isComing: boolean; onFetch: (() => void) | null }): ReactElement {
  return (
    <View style={styles.missing}>
      <Icon name="image-broken-variant" size={64} color="#999999" />
      <Text style={styles.title}>File not available</Text>
      <Text style={styles.note}>The image file is missing or could not be opened.</Text>
      {onFetch ? (
        <Pressable
          role="button"
          disabled={isComing}
          onPress={onFetch}
          style={({ pressed }) => [styles.fetch, (pressed || isComing) && styles.pressed]}
        >
          {isComing ? (
            <ActivityIndicator size={20} color="white" />
          ) : (
            <Icon name="cloud-download" size={20} color="white" />
          )}
          <Text style={styles.label}>{isComing ? 'Downloading…' : 'Download from server'}</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

const touchesOf = ({ nativeEvent: { pageX, pageY, touches } }: GestureResponderEvent): Touch[] =>
  touches.length > 0 ? touches.map((touch) => ({ x: touch.pageX, y: touch.pageY })) : [{ x: pageX, y: pageY }];

const styles = StyleSheet.create({
  page: { flex: 1, overflow: 'hidden', backgroundColor: 'black' },
  whole: { position: 'absolute', inset: 0, userSelect: 'none' },
  picture: { position: 'absolute', top: 0 },
  missing: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 24 },
  title: { color: 'white', fontSize: 18, lineHeight: 24, fontWeight: '600' },
  note: { color: '#B0B0B0', fontSize: 14, lineHeight: 20, textAlign: 'center' },
  fetch: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    marginTop: 12,
    minHeight: 44,
    paddingHorizontal: 20,
    borderRadius: 22,
    backgroundColor: '#1E6FBF',
  },
  pressed: { opacity: 0.6 },
  label: { color: 'white', fontSize: 15, lineHeight: 20 },
});

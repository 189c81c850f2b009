/*
 * Sends taps over the call as fractions of the picture, and shows a ring once the other side
 * acknowledges them. Each place waits in pending under its time t, which travels with the message
 * and comes back in the acknowledgement to find the place again. Nothing is sent while isSeen is
 * false; isOn is only handed out, and point does not look at it.
 */
import { useRef, useState } from 'react';
import { CAP_POINTER } from '../../../calls/callCapabilities';
import { useBelongings } from '../../../core/ui/screen';
import { POINTER } from '../../../foundation/contentTypes';
import type { Call } from '../../../nuvrartc/types';
import { useCallEvent } from './useCallNews';
import type { Point } from './zoom';

const RING_LASTS_MS = 900;
const ANSWERED_WITHIN_MS = 5000;

export interface RemotePointer {
  isOn: boolean;
  /** Null when the other side can't show where somebody points. */
  togglePointerMode: (() => void) | null;
  /** What the other side has just shown. */
  ring: Point | null;
  /** Null: beside the picture. */
  point(place: Point | null): void;
}

const toThousandths = (fraction: number): number => Math.round(fraction * 1000) / 1000;

/** Taps on the other side's screen show there. */
export function useRemotePointer(call: Call | null, isPeerSharing: boolean): RemotePointer {
  const owned = useBelongings();
  const pending = useRef(new Map<number, Point>());
  /** A phone of iOS shows nothing while another app is in front. */
  const isSeen = useRef(true);
  const hideRing = useRef<(() => void) | null>(null);
  const [ring, setRing] = useState<Point | null>(null);
  const [isOn, setOn] = useState(false);
  const [wasSharing, setWasSharing] = useState(isPeerSharing);
  // Set while drawing, so React draws again before a ring or mode from the last sharing is
  // painted.
  if (isPeerSharing !== wasSharing) {
    setWasSharing(isPeerSharing);
    setOn(false);
    setRing(null);
  }
  useCallEvent<{ callId: string; sharing: boolean }>(call, 'nuvraScreenSharingChanged', ({ sharing }) => {
    if (sharing) isSeen.current = true;
  });
  useCallEvent<{ callId: string; inApp: boolean }>(call, 'nuvraPointerVisibility', ({ inApp }) => {
    isSeen.current = inApp;
  });
  useCallEvent<{ callId: string; t: number }>(call, 'nuvraPointerAck', ({ t }) => {
    const place = pending.current.get(t);
    // A t that is unknown, swept out or already answered changes nothing.
    if (!place || !pending.current.delete(t)) return;
    // The earlier timer has to go first: with rings at 0 and 600 ms, the second would vanish at
    // 900 instead of 1500.
    hideRing.current?.();
    setRing(place);
    hideRing.current = owned.after(RING_LASTS_MS, () => setRing(null));
  });

  const point = (place: Point | null): void => {
    if (!call || !place || !isSeen.current) return;
    const t = Date.now();
    // Swept only when somebody taps: a place from 1000 goes with the first tap after 6000.
    for (const tappedAt of pending.current.keys())
      if (t - tappedAt > ANSWERED_WITHIN_MS) pending.current.delete(tappedAt);
    pending.current.set(t, place);
    const body = JSON.stringify({ x: toThousandths(place.x), y: toThousandths(place.y), t });
    try {
      call.sendMessage(body, POINTER, {}, (error) => {
        if (error) console.log('[pointer] send failed:', error);
      });
    } catch (error) {
      console.log('[pointer] sendMessage threw:', error);
    }
  };
  const isSupported = call?._nuvraPeerCapabilities?.includes(CAP_POINTER) === true;
  return { isOn, ring, point, togglePointerMode: isSupported ? () => setOn(!isOn) : null };
}

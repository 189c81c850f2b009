import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import type { CallState } from '../../../nuvrartc/types';
import type { CallScreenProps } from '../CallScreenProps';
import { CallMeasures, type Measures } from '../../../quality/CallMeasures';

export function useCallMeasures(props: CallScreenProps, state: CallState | null): CallMeasures {
  const [measures] = useState(() => new CallMeasures());
  const { call, muted } = props;
  const follow = useEffectEvent(() =>
    measures.follow(call, { isMuted: muted, setMuted: (isMuted) => call && props.toggleMute(call.id, isMuted) }),
  );
  useEffect(() => follow(), [call, muted, state]);
  useEffect(() => () => measures.leave(), [measures]);
  return measures;
}

/** Draws again only when what was picked has changed: levels come five times a second. */
export const useMeasure = <Value>(measures: CallMeasures, pick: (all: Measures) => Value): Value =>
  useSyncExternalStore(measures.subscribe, () => pick(measures.read()));

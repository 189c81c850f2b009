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
  useEffect(() => {
    if (state === 'established') measures.noteStart();
  }, [measures, state]);
  useEffect(() => () => measures.leave(), [measures]);
  return measures;
}

export const useMeasures = (measures: CallMeasures): Measures =>
  useSyncExternalStore(measures.subscribe, measures.read);

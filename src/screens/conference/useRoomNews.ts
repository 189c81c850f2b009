import { useEffect, useReducer, useState } from 'react';
import { phone } from '../../platform/phone';
import type { ConferenceBoxProps } from './ConferenceProps';
import { Stage } from './Stage';

const useRedraw = (): (() => void) => useReducer((drawn: number) => drawn + 1, 0)[1];

/** Draws the room anew when somebody comes, goes, or is seen in another way. */
export function useStage({ call, visit }: ConferenceBoxProps): Stage {
  const [stage] = useState(() => new Stage(call, visit));
  const redraw = useRedraw();
  useEffect(() => {
    const stops = [stage.watch(redraw), visit.watch(redraw)];
    redraw(); // somebody may have come since the drawing
    return () => {
      for (const stop of stops) stop();
    };
  }, [stage, visit, redraw]);
  useEffect(
    () => () => {
      stage.end();
      visit.pictures.choose('none');
    },
    [stage, visit],
  );
  return stage;
}

/** Milliseconds since 1970, told every second: for clocks, countdowns and figures. */
export function useNow(): number {
  const [now, setNow] = useState(() => Date.now());
  useEffect(() => {
    const timer = phone.timers.every(1000, () => setNow(Date.now()));
    return () => phone.timers.cancel(timer);
  }, []);
  return now;
}

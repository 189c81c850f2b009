import { useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';
import { Belongings } from '../../foundation/belongings';
import type { WindowSize } from '../../platform/app';
import { phone } from '../../platform/phone';

export function useWindowSize(): WindowSize {
  const [size, setSize] = useState(() => phone.window.size());
  useEffect(() => {
    const following = phone.window.onSize(setSize);
    return () => following.remove();
  }, []);
  return size;
}

/** The same however the phone is held. */
export function shortSide(): number {
  const { height, width } = phone.window.size();
  return Math.min(height, width);
}

/** While `active`, the phone's back button is `pressed`'s, and nobody else hears of it. */
export function useBackButton(active: boolean, pressed: () => void): void {
  const handle = useEffectEvent(pressed);
  // Comes and goes with what is drawn: no press is lost on something that has just closed.
  useLayoutEffect(() => {
    if (!active) return;
    const listening = phone.app.onBack(() => {
      handle();
      return true;
    });
    return () => listening.remove();
  }, [active]);
}

const AWAY = Number.POSITIVE_INFINITY;

/** How much of the app's window the keyboard covers: nothing on a phone that makes the window smaller instead. */
export function useCoveredByKeyboard(): number {
  const { height } = useWindowSize();
  return Math.max(0, height - useKeyboardTop());
}

export const useKeyboardVisible = (): boolean => useKeyboardTop() < AWAY;

function useKeyboardTop(): number {
  const [top, setTop] = useState(AWAY);
  useEffect(() => {
    const shown = phone.keyboard.onShow((keyboard) => setTop(keyboard.top));
    const hidden = phone.keyboard.onHide(() => setTop(AWAY));
    return () => {
      shown.remove();
      hidden.remove();
    };
  }, []);
  return top;
}

/** Timers and listeners that end with the component. */
export function useBelongings(): Belongings {
  const [owned] = useState(() => new Belongings());
  useEffect(() => () => owned.release(), [owned]);
  return owned;
}

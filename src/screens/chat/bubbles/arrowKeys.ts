import { useRef } from 'react';
import type { View } from 'react-native';

interface KeyDown {
  key: string;
  preventDefault(): void;
}

interface KeyStop {
  ref(button: View | null): void;
  tabIndex: 0 | -1;
  onKeyDown(event: KeyDown): void;
}

/**
 * For many buttons that stand together, by their places: only the first is a stop of the Tab key, and the arrow keys lead
 * to the others.
 */
export function useArrowKeys(columns = 1): (place: number) => KeyStop {
  const buttons = useRef(new Map<number, View>());
  const steps = new Map([
    ['ArrowLeft', -1],
    ['ArrowRight', 1],
    ['ArrowUp', -columns],
    ['ArrowDown', columns],
  ]);
  return (place) => ({
    ref: (button) => void (button ? buttons.current.set(place, button) : buttons.current.delete(place)),
    tabIndex: place === 0 ? 0 : -1,
    onKeyDown(event) {
      const next = buttons.current.get(place + (steps.get(event.key) ?? Number.NaN));
      if (!next) return;
      event.preventDefault(); // the list doesn't scroll as well
      next.focus();
    },
  });
}

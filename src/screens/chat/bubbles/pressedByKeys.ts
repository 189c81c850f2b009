interface KeyDown {
  key: string;
  stopPropagation(): void;
}

interface Pressed {
  onPress(): void;
  tabIndex: 0;
  onKeyDown(event: KeyDown): void;
}

/** For words within a text, which are no buttons of their own: the Tab key stops at them, and Enter does what a tap does. */
export const pressedByKeys = (press: () => void): Pressed => ({
  onPress: press,
  tabIndex: 0,
  onKeyDown(event) {
    if (event.key !== 'Enter') return;
    event.stopPropagation(); // the bubble around it would open its menu
    press();
  },
});

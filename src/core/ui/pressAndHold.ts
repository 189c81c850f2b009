interface TouchOrClick {
  defaultPrevented: boolean;
  preventDefault(): void;
}

interface Holding {
  onLongPress(): void;
  onContextMenu(event: TouchOrClick): void;
  onTouchStart(): void;
  onTouchEnd(event: TouchOrClick): void;
}

/** What was opened lies under the finger that has opened it: lifting that finger must press nothing there. */
let isHeld = false;

/** What a finger opens by holding, a mouse opens with its right button, and a keyboard with its menu key. */
export const pressAndHold = (open: () => void): Holding => ({
  onLongPress() {
    isHeld = true;
    open();
  },
  onContextMenu(event) {
    if (event.defaultPrevented) return; // it was a finger, and has been heard
    event.preventDefault();
    open();
  },
  onTouchStart() {
    isHeld = false;
  },
  onTouchEnd(event) {
    if (isHeld) event.preventDefault();
  },
});

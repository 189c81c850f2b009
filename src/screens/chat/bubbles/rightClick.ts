interface MenuEvent {
  defaultPrevented: boolean;
  preventDefault(): void;
}

/** What a finger opens by holding, a mouse opens with its right button, and a keyboard with its menu key. */
export const rightClick = (open: () => void): { onContextMenu(event: MenuEvent): void } => ({
  onContextMenu(event) {
    if (event.defaultPrevented) return; // it was a finger, and has been heard
    event.preventDefault();
    open();
  },
});

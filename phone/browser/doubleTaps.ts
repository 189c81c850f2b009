const CONTROLS = 'label, a, button, input, textarea, [role]';

/**
 * Whoever taps twice means what the first tap has hit. The second one must not press what has opened under the finger
 * meanwhile, nor close it again.
 */
export function keepDoubleTapsTogether(): void {
  let meant: EventTarget | null = null;
  const follow = (tap: MouseEvent): void => {
    const hit = (tap.target as Element).closest(CONTROLS);
    if (tap.detail === 1) meant = hit;
    if (tap.detail <= 1 || hit === meant) return; // a keyboard's come without a count
    tap.stopImmediatePropagation();
    tap.preventDefault();
  };
  addEventListener('click', follow, { capture: true });
}

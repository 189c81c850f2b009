const CONTROLS = 'label, a, button, input, textarea, [role]';

/** What can be seen of it: a button that says something else by now is another one. */
function controlAt(tap: MouseEvent): { control: Element | null; name: string | null } {
  const control = (tap.target as Element).closest(CONTROLS);
  return { control, name: control && (control.ariaLabel ?? control.textContent) };
}

/**
 * Whoever taps twice means what the first tap has hit. The second one must not press what has opened under the finger
 * meanwhile, nor close it again.
 */
export function keepDoubleTapsTogether(): void {
  let meant: ReturnType<typeof controlAt> | null = null;
  const follow = (tap: MouseEvent): void => {
    const hit = controlAt(tap);
    if (tap.detail === 1) meant = hit;
    if (tap.detail <= 1) return; // those of a keyboard come without a count
    if (hit.control === meant?.control && hit.name === meant.name) return;
    tap.stopImmediatePropagation();
    tap.preventDefault();
  };
  addEventListener('click', follow, { capture: true });
}

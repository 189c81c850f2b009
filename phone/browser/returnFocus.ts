const LAYERS = '[role="menu"], [role="dialog"], [role="alertdialog"]';
const FIELDS = 'input, textarea';

/**
 * Whoever closes a menu or a dialog with the keyboard or a screen reader is back on what opened it, also when a menu has
 * opened the dialog. By itself, a browser begins at the top again once what had the focus is gone.
 */
export function returnFocus(): void {
  let trail: HTMLElement[] = []; // what had the focus, and is still there; the last one has it
  let layer: Element | null = null;
  document.addEventListener('focusin', ({ target }) => {
    if (!(target instanceof HTMLElement)) return;
    trail = [...trail.filter((element) => element.isConnected && element !== target), target];
    layer = target.closest(LAYERS);
  });
  new MutationObserver(() => {
    if (!layer || layer.isConnected || document.activeElement !== document.body) return;
    layer = null;
    const opener = trail.findLast((element) => element.isConnected);
    if (!opener?.matches(FIELDS)) opener?.focus({ preventScroll: true }); // a field would bring up the phone's keyboard
  }).observe(document.body, { childList: true, subtree: true });
}

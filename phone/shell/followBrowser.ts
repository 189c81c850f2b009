import type { PhoneControls } from '../controls';

/** A window of a phone's size, or a real phone: the app fills it, as shell.css has it, and the browser plays the rest. */
const isBare = matchMedia('(max-width: 600px), (pointer: coarse)');

/** As shell.css has it. */
const STATUS_BAR_HEIGHT = 32;

function follow(query: MediaQueryList, changed: () => void): void {
  query.addEventListener('change', changed);
  changed();
}

export function followBrowser(controls: PhoneControls): void {
  const seeVisibility = (): void => controls.setPageVisible(document.visibilityState === 'visible');
  document.addEventListener('visibilitychange', seeVisibility);
  seeVisibility();

  const isDark = matchMedia('(prefers-color-scheme: dark)');
  follow(isDark, () => controls.setAppearance(isDark.matches ? 'dark' : 'light'));

  const { size: drawn } = controls.view();
  const fill = (): void => controls.resize({ width: innerWidth, height: innerHeight });
  follow(isBare, () => {
    controls.setInsets({ top: isBare.matches ? 0 : STATUS_BAR_HEIGHT, right: 0, bottom: 0, left: 0 });
    if (isBare.matches) fill();
    else controls.resize(drawn);
  });
  addEventListener('resize', () => {
    if (isBare.matches) fill();
  });

  followBackButton(controls);
  passOnCopies(controls);
}

/** What the app copies can be pasted outside the phone. */
function passOnCopies(controls: PhoneControls): void {
  let copied = controls.view().clipboard;
  controls.watch(() => {
    const { clipboard } = controls.view();
    if (clipboard === copied) return;
    copied = clipboard;
    navigator.clipboard.writeText(clipboard).catch(() => undefined); // refused while nobody looks at the page
  });
}

/** The browser's way back is the phone's: a page before this one is needed to notice it. */
function followBackButton(controls: PhoneControls): void {
  addEventListener('popstate', () => {
    if (!isBare.matches) return history.back();
    history.pushState(null, '');
    controls.pressBack();
  });
  follow(isBare, () => {
    if (isBare.matches) history.pushState(null, '');
  });
}

import { operations } from './operations';
import type { RouteChangeReason } from './routes/routes';

/** Links that other apps, notifications and the call screen hand to the app. */
export const deepLinks = operations({
  eventFromUrl(_link: string): void {},
  updateLinkingURL(event: { url: string }): void {
    this.eventFromUrl(event.url);
  },
  /** True when it was a dial link, also an empty one. */
  dialFromExternalUrl(_link: string): boolean {
    return false;
  },
  /** Puts an address into the dial field; nobody is called. */
  prefillDialTarget(_target: string, _raw?: string, _reason?: RouteChangeReason): void {},
});

import { operations } from './operations';
import type { Route, RouteChangeReason } from './routes/routes';

export const routeChanges = operations({
  /** The only way from one route to another. */
  changeRoute(_route: Route, _reason: RouteChangeReason): void {},
  /** True when the press was dealt with here. */
  backPressed(): boolean {
    return false;
  },
});

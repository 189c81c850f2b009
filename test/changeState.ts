import type { Nuvra } from '../src/core/Nuvra';
import type { AppState } from '../src/core/state';

type Change = Partial<AppState>;

/** Goes on once the change is drawn, and the app has followed it. */
export const changeState = (nuvra: Nuvra, change: Change | ((state: AppState) => Change) = {}): Promise<void> =>
  new Promise((drawn) => nuvra.setState(change as AppState, drawn));

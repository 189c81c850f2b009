import type { AppState } from '../platform/app';
import { operations } from './operations';

export const foreground = operations({
  _handleAppStateChange(_state: AppState): void {},
});

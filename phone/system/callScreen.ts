import type { CallScreen } from '../../src/platform/callScreen';
import type { AppPlace } from './AppPlace';

/** Answers what the app's start waits for; calls are yet to come. */
export const callScreenFor = (place: AppPlace): CallScreen => ({
  setup: async () => true,
  setAvailable: () => undefined,
  enableConnectionService: async () => undefined,
  toForeground: () => place.moveTo('front'),
  on: () => ({ remove: () => undefined }),
});

import type { CallScreen } from '../../src/platform/callScreen';
import type { Run } from '../Run';
import type { AppPlace } from './AppPlace';

/** Answers what start-up waits for; calls are yet to come. */
export const callScreenFor = (place: AppPlace, _run: Run): CallScreen => ({
  setup: async () => true,
  setAvailable: () => undefined,
  enableConnectionService: async () => undefined,
  toForeground: () => place.moveTo('front'),
  on: () => ({ remove: () => undefined }),
});

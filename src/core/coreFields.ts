import type { Insets } from '../platform/app';

/**
 * What the root remembers beside its state: nothing here is drawn. Each folder lists its own fields in `fields.ts`; they
 * exist before any operation runs.
 */
export const coreFields = () => ({
  unmounted: false,
  /** True from the end of the start-up's database work until tear-down. */
  _loaded: false,
  wiping: false,
  phoneWasLocked: false,
  currentRoute: null as string | null,
  startedByPush: false,
  heartbeats: 0,
  cdu_counter: 1,
  _insets: { bottom: 0, left: 0, right: 0, top: 0 } as Insets,
  _launchMessageFrom: null as string | null,
  initialChatUri: null as string | null,
  buildId: '2026022201',
});

import type { Nuvra } from '../core/Nuvra';
import { AB_SETUP_WATCHDOG_MS } from '../foundation/constants';
import { timestampedLog } from '../foundation/log';

/** Where the migration is, for whoever wonders why it takes so long. */
export function noteStep(root: Nuvra, step: string): void {
  root._abMigStep = step;
  timestampedLog('[ab] [migrate] step:', step);
}

/** While contacts come to a phone for the first time, nobody calls, and the list says what happens. */
export async function beginSetup(root: Nuvra): Promise<void> {
  try {
    await root.beginDnd(true);
    root._abMigDndActive = true;
    root.setState({ _setupDndActive: true, contactsSyncing: true });
  } catch {}
  root._stopSetupWatchdog?.();
  root._stopSetupWatchdog = root.owned.after(AB_SETUP_WATCHDOG_MS, () => {
    timestampedLog(
      `[ab] [migrate] SETUP WATCHDOG fired after 180s — import never finished at step: ${root._abMigStep || '(none recorded)'}; releasing DND + spinner so the app is usable and calls ring again`,
    );
    void endSetup(root, 'watchdog');
  });
}

/** A second time, it finds nothing to do. */
export async function endSetup(root: Nuvra, reason: string): Promise<void> {
  root._stopSetupWatchdog?.();
  if (root._abMigDndActive) {
    root._abMigDndActive = false;
    timestampedLog(`[ab] [migrate] releasing setup DND + syncing spinner (${reason})`);
    await root.endDnd(true).catch(() => undefined);
  }
  const { _setupDndActive, contactsSyncing } = root.state;
  if (_setupDndActive || contactsSyncing) root.setState({ _setupDndActive: false, contactsSyncing: false });
}

import type { AudioRouteModule } from '../../src/platform/modules';
import type { Run } from '../Run';
import type { Screen } from '../Screen';

/** Without calls there is nothing to route yet; but until the app hears of a fold, it takes a narrow phone for a folded one. */
export const reportDevices = (screen: Screen, run: Run): void =>
  run.emit('CommunicationsDevicesChanged', {
    selected: null,
    inputs: [],
    outputs: [],
    mode: 'MODE_NORMAL',
    folded: screen.view.isFolded,
  });

export const audioRoutesFor = (screen: Screen, run: Run): AudioRouteModule => ({
  getEvent: () => reportDevices(screen, run),
});

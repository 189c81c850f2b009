import type { ReactElement } from 'react';
import { useControls, usePhoneView } from '../shell/usePhoneView';
import { Group, Key } from './parts';

export function Keys(): ReactElement {
  const controls = useControls();
  const { appState, isLocked } = usePhoneView();
  return (
    <Group title="Phone">
      <div className="keys">
        <Key icon="back" press={controls.pressBack}>
          Back
        </Key>
        <Key icon="home" press={controls.home}>
          Home
        </Key>
        <Key icon="apps" press={controls.showAppSwitcher}>
          Apps
        </Key>
        <Key icon="lock" press={isLocked ? controls.unlock : controls.lock}>
          {isLocked ? 'Unlock' : 'Lock'}
        </Key>
        <Key icon="rotate" press={controls.rotate}>
          Rotate
        </Key>
        <Key icon="power" press={appState ? controls.closeApp : controls.openApp}>
          {appState ? 'Close app' : 'Open app'}
        </Key>
      </div>
    </Group>
  );
}

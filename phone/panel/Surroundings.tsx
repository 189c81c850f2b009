import type { ReactElement } from 'react';
import { useControls, usePhoneView } from '../shell/usePhoneView';
import { Choice, Group, Toggle } from './parts';

const connections = { wifi: 'Wi-Fi', cellular: 'Mobile', none: 'Off' };
const appearances = { light: 'Light', dark: 'Dark' };

export function Surroundings(): ReactElement {
  const controls = useControls();
  const view = usePhoneView();
  return (
    <>
      <Group title="Network">
        <Choice label="Network" options={connections} value={view.connection} choose={controls.connect} />
      </Group>
      <Group title="Display">
        <Choice label="Display" options={appearances} value={view.appearance} choose={controls.setAppearance} />
        <Toggle
          isOn={view.keyboard !== null}
          isDisabled={view.appState !== 'active'}
          turn={(isOn) => (isOn ? controls.showKeyboard() : controls.hideKeyboard())}
        >
          On-screen keyboard
        </Toggle>
        <Toggle isOn={view.isFolded} turn={controls.fold}>
          Folded
        </Toggle>
      </Group>
    </>
  );
}

import { type ReactElement, useState } from 'react';
import { useControls, usePhoneView } from '../shell/usePhoneView';
import { Choice, Group, Key, Toggle } from './parts';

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
      <Location />
      <Group title="Do not disturb">
        <Toggle isOn={view.doNotDisturb.isOn} turn={(isOn) => controls.setDoNotDisturb({ isOn })}>
          Do not disturb
        </Toggle>
        <Key icon="bell" press={() => controls.showSettings('do-not-disturb')}>
          Who passes
        </Key>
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

/** Walks the phone to a place, written as maps show it. */
function Location(): ReactElement {
  const { loseSatellites, setPosition } = useControls();
  const { hasSatellites, position } = usePhoneView();
  const [typed, type] = useState<string | null>(null);
  const go = (): void => {
    const [latitude = Number.NaN, longitude = Number.NaN] = (typed ?? '').split(',').map(Number.parseFloat);
    if (Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180) setPosition({ ...position, latitude, longitude });
    type(null);
  };
  return (
    <Group title="Location">
      <form className="location" action={go}>
        <input
          value={typed ?? `${position.latitude.toFixed(5)}, ${position.longitude.toFixed(5)}`}
          onChange={(event) => type(event.target.value)}
          aria-label="Latitude and longitude"
        />
        <button type="submit">Go</button>
      </form>
      <Toggle isOn={!hasSatellites} turn={loseSatellites}>
        No satellites
      </Toggle>
    </Group>
  );
}

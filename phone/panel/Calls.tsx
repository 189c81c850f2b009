import { type ReactElement, useState } from 'react';
import type { Headset } from '../PhoneView';
import { useControls, usePhoneView } from '../shell/usePhoneView';
import { Group, Toggle } from './parts';

const headsets: Record<Headset, string> = {
  WIRED_HEADSET: 'Wired headset',
  BLUETOOTH_SCO: 'Bluetooth headset',
  USB_HEADSET: 'USB headset',
};
const places: Record<string, string> = { BUILTIN_EARPIECE: 'the earpiece', BUILTIN_SPEAKER: 'the loudspeaker' };

/** The phone's own dialler, its keys during a call, and what people plug in and hold to the ear. */
export function Calls(): ReactElement {
  const controls = useControls();
  const { calls, headsets: plugged, isAtEar, isCameraFrozen, soundGoesTo } = usePhoneView();
  const [typed, type] = useState('');
  const call = calls.at(-1);
  const use = (): void => {
    if (!typed.trim()) return;
    if (call) controls.pressCallKeys(call.uuid, typed.trim());
    else controls.dial(typed.trim());
    type('');
  };
  return (
    <Group title="Calls">
      <form
        className="dialler"
        onSubmit={(event) => {
          event.preventDefault();
          use();
        }}
      >
        <input
          value={typed}
          onChange={(event) => type(event.target.value)}
          aria-label={call ? 'Keys for the call' : 'Number or address to call'}
          placeholder={call ? 'Keys: 1, 2, #…' : 'Number or address'}
        />
        <button type="submit">{call ? 'Press' : 'Dial'}</button>
      </form>
      {call && (
        <div className="inCall">
          <span>{call.name}</span>
          {call.state === 'ringing' && (
            <button type="button" onClick={() => controls.answerCall(call.uuid)}>
              Answer
            </button>
          )}
          {call.state === 'active' && (
            <button type="button" onClick={() => controls.muteCall(call.uuid, !call.muted)}>
              {call.muted ? 'Unmute' : 'Mute'}
            </button>
          )}
          <button type="button" onClick={() => controls.endCall(call.uuid)}>
            End
          </button>
        </div>
      )}
      {(Object.entries(headsets) as [Headset, string][]).map(([headset, name]) => (
        <Toggle key={headset} isOn={plugged.includes(headset)} turn={(isOn) => controls.plugHeadset(isOn, headset)}>
          {name}
        </Toggle>
      ))}
      <Toggle isOn={isCameraFrozen} turn={controls.freezeCamera}>
        The camera is frozen
      </Toggle>
      <Toggle isOn={isAtEar} turn={controls.holdToEar}>
        Held to the ear
      </Toggle>
      <p className="soundGoesTo">
        Calls are heard from {places[soundGoesTo] ?? `the ${headsets[soundGoesTo as Headset]}`}.
        {plugged.length > 0 && (
          <button type="button" onClick={controls.pressHeadset}>
            Press the headset's button
          </button>
        )}
      </p>
    </Group>
  );
}

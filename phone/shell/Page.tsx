import { type ReactElement, useState } from 'react';
import type { PhoneControls } from '../controls';
import { Panel } from '../panel/Panel';
import type { AppFrame } from './AppFrame';
import { PhonePicture } from './PhonePicture';
import { Controls } from './usePhoneView';

/** The phone in the middle, its tester's panel beside it. */
export function Page({ controls, frame }: { controls: PhoneControls; frame: AppFrame }): ReactElement {
  const [isTrayOpen, openTray] = useState(false);
  return (
    <Controls value={controls}>
      <main className="desk">
        <PhonePicture frame={frame} isTrayOpen={isTrayOpen} closeTray={() => openTray(false)} />
      </main>
      <Panel isTrayOpen={isTrayOpen} openTray={openTray} />
    </Controls>
  );
}

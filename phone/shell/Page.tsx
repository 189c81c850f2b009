import type { ReactElement } from 'react';
import type { PhoneControls } from '../controls';
import { Panel } from '../panel/Panel';
import type { AppFrame } from './AppFrame';
import { PhonePicture } from './PhonePicture';
import { Controls } from './usePhoneView';

/** The phone in the middle, its tester's panel beside it. */
export const Page = ({ controls, frame }: { controls: PhoneControls; frame: AppFrame }): ReactElement => (
  <Controls value={controls}>
    <main className="desk">
      <PhonePicture frame={frame} />
    </main>
    <Panel />
  </Controls>
);

import type { ReactElement } from 'react';
import type { QuestionProps } from './QuestionProps';
import { Sheet } from './Sheet';

/** Android asks each time. */
export const CapturePrompt = ({ answer }: QuestionProps<'capture'>): ReactElement => (
  <div className="alert" role="alertdialog" aria-modal="true" aria-label="Screen capture">
    <h2>Start capturing with Tesmo?</h2>
    <p>Tesmo will see everything on your screen: passwords, messages and other apps too.</p>
    <div className="alertButtons">
      <button type="button" onClick={() => answer(true)}>
        Start now
      </button>
      <button type="button" onClick={() => answer(false)}>
        Cancel
      </button>
    </div>
  </div>
);

/** On iOS the system broadcasts the screen, and only its user starts and stops that. */
export const BroadcastSheet = ({ asked: { isRunning }, answer }: QuestionProps<'broadcast'>): ReactElement => (
  <Sheet title="Screen Broadcast" cancel={() => answer(false)}>
    <p>{isRunning ? 'Tesmo gets everything on your screen.' : 'Tesmo will get everything on your screen.'}</p>
    <button type="button" className="broadcast" data-running={isRunning} onClick={() => answer(true)}>
      {isRunning ? 'Stop Broadcast' : 'Start Broadcast'}
    </button>
  </Sheet>
);

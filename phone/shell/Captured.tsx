import { type ReactElement, useState } from 'react';
import type { PhoneView } from '../PhoneView';
import { useControls, usePhoneView } from './usePhoneView';

/** Stands in the status bar while somebody sees the screen. */
export function CaptureMark(): ReactElement | null {
  const { stopCapture } = useControls();
  if (usePhoneView().capture !== 'running') return null;
  return (
    <button type="button" className="captureMark" aria-label="Stop capturing the screen" onClick={stopCapture}>
      ■
    </button>
  );
}

/** Begins anew with every point, also with one at the same place. */
export function Pointer(): ReactElement | null {
  const { pointer } = usePhoneView();
  const [shown, setShown] = useState<{ pointer: PhoneView['pointer']; number: number }>({ pointer: null, number: 0 });
  if (pointer !== shown.pointer) setShown({ pointer, number: shown.number + 1 });
  if (!pointer) return null;
  const place = { left: `${pointer.x * 100}%`, top: `${pointer.y * 100}%` };
  return <div key={shown.number} className="pointer" style={place} />;
}

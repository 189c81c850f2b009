import { createContext, useContext, useSyncExternalStore } from 'react';
import type { PhoneControls } from '../controls';
import type { PhoneView } from '../PhoneView';

export const Controls = createContext<PhoneControls | null>(null);

export function useControls(): PhoneControls {
  const controls = useContext(Controls);
  if (!controls) throw new Error('Drawn outside a phone');
  return controls;
}

/** What the phone shows now; draws anew with every change. */
export function usePhoneView(): PhoneView {
  const controls = useControls();
  return useSyncExternalStore(controls.watch, controls.view);
}

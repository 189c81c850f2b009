import type { ReactElement } from 'react';
import { useControls } from './usePhoneView';

/** The app's window stands small behind these two. */
export function AppSwitcher(): ReactElement {
  const { openApp, closeApp } = useControls();
  return (
    <div className="switcher">
      <button type="button" className="switcherCard" onClick={openApp} aria-label="Back to Tesmo" />
      <button type="button" className="pill" onClick={closeApp}>
        Close Tesmo
      </button>
    </div>
  );
}

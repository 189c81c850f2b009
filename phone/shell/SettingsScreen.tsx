import type { ReactElement } from 'react';
import { AppIcon } from './AppIcon';
import { PermissionList } from './PermissionList';
import { useControls } from './usePhoneView';

/** The app's page in the phone's settings. */
export function SettingsScreen(): ReactElement {
  const { openApp } = useControls();
  return (
    <div className="settings" role="region" aria-label="Phone settings">
      <AppIcon size={60} />
      <h2>Nuvra</h2>
      <PermissionList />
      <button type="button" className="pill" onClick={openApp}>
        Back to Nuvra
      </button>
    </div>
  );
}

import type { ReactElement } from 'react';
import type { SettingsPage } from '../PhoneView';
import { AppIcon } from './AppIcon';
import { DoNotDisturbSettings } from './DoNotDisturbSettings';
import { PermissionList } from './PermissionList';
import { useControls, usePhoneView } from './usePhoneView';

const pages: Record<SettingsPage, { title: string; draw(): ReactElement }> = {
  app: { title: 'Tesmo', draw: () => <PermissionList /> },
  'do-not-disturb': { title: 'Do Not Disturb', draw: () => <DoNotDisturbSettings /> },
};

/** Pages outside the app to which it sends its user. */
export function SettingsScreen(): ReactElement {
  const { openApp } = useControls();
  const { settingsPage } = usePhoneView();
  const { draw, title } = pages[settingsPage];
  return (
    <div className="settings" role="region" aria-label="Phone settings">
      {settingsPage === 'app' && <AppIcon size={60} />}
      <h2>{title}</h2>
      {draw()}
      <button type="button" className="pill" onClick={openApp}>
        Back to Tesmo
      </button>
    </div>
  );
}

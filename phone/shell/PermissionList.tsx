import type { ReactElement } from 'react';
import type { Permission, PermissionAnswer } from '../../src/platform/permissions';
import { useControls, usePhoneView } from './usePhoneView';

const names: Record<Permission, string> = {
  camera: 'Camera',
  microphone: 'Microphone',
  contacts: 'Contacts',
  notifications: 'Notifications',
  location: 'Location',
  'location-always': 'Location, always',
  bluetooth: 'Nearby devices',
  'phone-numbers': 'Phone number',
  storage: 'Files',
  'display-over-apps': 'Display over other apps',
};
const answers: Record<PermissionAnswer, string> = {
  denied: 'Ask',
  granted: 'Allowed',
  limited: 'Limited',
  blocked: 'Blocked',
  unavailable: 'Not there',
};

/** What the app may do, for whoever holds the phone to change. */
export function PermissionList(): ReactElement {
  const controls = useControls();
  const { permissions } = usePhoneView();
  return (
    <div className="permissions">
      {(Object.entries(names) as [Permission, string][]).map(([permission, name]) => (
        <label key={permission}>
          <span>{name}</span>
          <select
            value={permissions[permission]}
            onChange={(event) => controls.setPermission(permission, event.target.value as PermissionAnswer)}
          >
            {Object.entries(answers).map(([answer, text]) => (
              <option key={answer} value={answer}>
                {text}
              </option>
            ))}
          </select>
        </label>
      ))}
    </div>
  );
}

import type { ReactElement } from 'react';
import { Clock } from './Clock';
import { NotificationList } from './Notifications';
import { useControls } from './usePhoneView';

export function LockScreen(): ReactElement {
  const { unlock } = useControls();
  return (
    <div className="home lockScreen">
      <Clock />
      <NotificationList />
      <button type="button" className="unlock" onClick={unlock}>
        Unlock
      </button>
    </div>
  );
}

import type { ReactElement } from 'react';
import { AppIcon } from './AppIcon';
import { Clock } from './Clock';
import { NotificationList } from './Notifications';
import { useControls, usePhoneView } from './usePhoneView';

export function HomeScreen(): ReactElement {
  const controls = useControls();
  const { badge } = usePhoneView();
  return (
    <div className="home">
      <Clock />
      <NotificationList />
      <div className="launchers">
        <button type="button" className="launcher" onClick={() => controls.openCards()}>
          <span className="cardsIcon" aria-hidden="true">
            ☎
          </span>
          <span>Contacts</span>
        </button>
        <button
          type="button"
          className="launcher"
          onClick={controls.openApp}
          aria-label={badge ? `Open Tesmo, ${badge} unread` : 'Open Tesmo'}
        >
          <AppIcon size={60} />
          {badge > 0 && <span className="badge">{badge > 99 ? '99+' : badge}</span>}
          <span>Tesmo</span>
        </button>
      </div>
    </div>
  );
}

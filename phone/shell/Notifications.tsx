import { type ReactElement, useEffect, useState } from 'react';
import type { ShownNotification } from '../PhoneView';
import { AppIcon } from './AppIcon';
import { useControls, usePhoneView } from './usePhoneView';

const BANNER_MS = 5000;

function Card({ notification }: { notification: ShownNotification }): ReactElement {
  const controls = useControls();
  const { id, title, subtitle, body, bigText } = notification;
  return (
    <div className="notification">
      <button type="button" className="notificationText" onClick={() => controls.tapNotification(id)}>
        <AppIcon size={28} />
        <span>
          <strong>{title}</strong>
          {subtitle && <em>{subtitle}</em>}
          <span>{bigText ?? body}</span>
        </span>
      </button>
      <button
        type="button"
        className="dismiss"
        onClick={() => controls.dismissNotification(id)}
        aria-label={`Dismiss: ${title}`}
      >
        ×
      </button>
    </div>
  );
}

export function NotificationList(): ReactElement {
  const { notifications } = usePhoneView();
  return (
    <div className="notifications" role="list" aria-label="Notifications">
      {notifications.toReversed().map((notification) => (
        <div role="listitem" key={notification.id}>
          <Card notification={notification} />
        </div>
      ))}
    </div>
  );
}

/** The newest notification, above the app for a moment. */
export function Banner(): ReactElement | null {
  const newest = usePhoneView().notifications.findLast(({ isSilent }) => !isSilent);
  const [seen, setSeen] = useState(newest);
  useEffect(() => {
    const hiding = setTimeout(() => setSeen(newest), BANNER_MS);
    return () => clearTimeout(hiding);
  }, [newest]);
  if (!newest || newest === seen) return null;
  return (
    <div className="banner" role="alert">
      <Card notification={newest} />
    </div>
  );
}

export function Tray(): ReactElement {
  const { openTray } = useControls();
  const { notifications } = usePhoneView();
  return (
    <div className="tray" role="dialog" aria-label="Notifications">
      {notifications.length ? <NotificationList /> : <p>No notifications</p>}
      <button type="button" className="pill" onClick={() => openTray(false)}>
        Close
      </button>
    </div>
  );
}

import type { ReactElement } from 'react';
import type { Connection } from '../PhoneView';
import { useNow } from './useNow';
import { usePhoneView } from './usePhoneView';

/** As strokes on a 20 by 16 grid, and as words. */
const signs: Record<Connection, [shape: string, text: string]> = {
  wifi: ['M2 6a12 12 0 0116 0M5 9.5a7.5 7.5 0 0110 0M8 12.8a3 3 0 014 0', 'Wi-Fi'],
  cellular: ['M3 14v-3M8 14V8M13 14V5M18 14V2', 'Mobile network'],
  none: ['M4 3l12 11M16 3L4 14', 'No network'],
};

/** Lies over the app, which keeps clear of it. */
export function StatusBar(): ReactElement {
  const { connection, isFollowed, isImmersive, notifications, statusBar } = usePhoneView();
  const [shape, text] = signs[connection];
  return (
    <div className="statusBar" data-hidden={statusBar.hidden || isImmersive}>
      <time>{useNow().toLocaleTimeString([], { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })}</time>
      {notifications.length > 0 && <span className="newNotifications" role="img" aria-label="New notifications" />}
      {isFollowed && <span className="followed" role="img" aria-label="An app follows your location" />}
      <svg width="20" height="16" viewBox="0 0 20 16" role="img" aria-label={text}>
        <path d={shape} fill="none" stroke="currentColor" strokeWidth="2" strokeLinecap="round" />
      </svg>
    </div>
  );
}

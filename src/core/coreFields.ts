import { createRef } from 'react';
import { AppStates } from '../foundation/appState';
import { Belongings } from '../foundation/belongings';
import type { SqlDatabase } from '../foundation/database';
import type { CallScreenEvents } from '../platform/callScreen';
import { phone } from '../platform/phone';
import type { PushPayload } from '../platform/push';
import type { NavigationBar } from '../screens/bar/NavigationBar';
import { KeptMemos } from '../screens/chat/audio/keptMemos';
import type { Route } from './routes';
import type { AppState } from './state';
import type { NotificationCenter } from './ui/NotificationCenter';

/**
 * What the root remembers beside its state: nothing here is drawn. Each folder lists its own fields in `fields.ts`, those
 * of the phone and those of the account apart; they exist before any operation runs.
 */
export const coreFields = () => ({
  /** True from the end of the start-up's database work until tear-down. */
  _loaded: false,
  wiping: false,
  /** A call was answered on the lock screen, and the app lies above that. */
  phoneWasLocked: false,
  currentRoute: null as Route | null,
  /** All that follows from changes has followed up to this state. */
  _followedState: null as AppState | null,
  /** Done when the app knows who is signed in. */
  _accountsRead: Promise.resolve(),
  _launchPush: null as Promise<PushPayload | null> | null,
  /** What others have asked for while the app was starting: links, and calls from the phone's own dialler. Null from then on. */
  _earlyLinks: [] as (string | CallScreenEvents['startCallInBackground'])[] | null,
  heartbeats: 0,
  notificationCenterRef: createRef<NotificationCenter>(),
  navigationBarRef: createRef<NavigationBar>(),
  deviceId: phone.device.deviceId,
  buildId: '2026022201',
  /** Null until the database is open. */
  db: null as SqlDatabase | null,
  _appStates: new AppStates(),
  /** When the user last heard that the phone has no room. */
  _toldFullPhoneAt: 0,
});

export const coreOfAccount = () => ({
  /** Timers that end with the root. */
  owned: new Belongings(),
  /** The root has ended, with its account or with the app: nothing that comes late is drawn, or leaves. */
  unmounted: false,
  /** By a call, which is not over yet. */
  startedByPush: false,
  /** A chat that was to be opened before its contact was there. */
  initialChatUri: null as string | null,
  /** A tapped meeting request, and when: its chat opens once the invitation is here. */
  _meetingTapNavigateUri: null as string | null,
  _meetingTapNavigateTs: 0,
  _keptMemos: new KeptMemos(),
});

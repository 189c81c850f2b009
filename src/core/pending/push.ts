import type { LocalNotificationData } from '../../push/localNotificationData';
import { answers, resolves, standIns } from './standIn';

export const pendingPush = standIns({
  _onPushkitRegistered: answers<(token: string) => void>(),
  _onPushRegistered: answers<(token: string) => void>(),
  _refreshBattOptExempt: resolves<() => Promise<void>>(),
  _sendPushToken: answers<() => void>(),
  checkPendingActions: resolves<() => Promise<void>>(),
  incomingMessageFromPush:
    answers<(id: string, sender: string, content: string, contentType: string, senderName: string) => void>(),
  /** Asks the user to come back to the app, and into the room. */
  displayJoinNotification: resolves<() => Promise<void>>(),
  onLocalNotification: answers<(data: Record<string, string>) => void>(),
  onRemoteNotification: answers<(notification: { data: Record<string, string> }) => void>(),
  onPushTapped: answers<(tapped: Record<string, string>) => void>(),
  onNotificationTapped: answers<(tapped: Record<string, string>) => void>(),
  _routeTappedNotification: answers<(notification: { data: Record<string, string> }, source: string) => void>(),
  resetStartedByPush: answers<(origin: string) => void>(),
  syncAppDndToNative: answers<(flag?: boolean) => void>(),
  /** Shows it also while the app is in front. */
  displayAndroidMessageNotification:
    answers<(notification: { title: string; body: string; subtitle: string; data: LocalNotificationData }) => void>(),
  _armChatOpenSpinner: answers<(address: string) => void>(),
  _closePushAcceptGate: answers<(reason: string) => void>(),
  _drainTappedNotificationOnForeground: resolves<() => Promise<void>>(),
  _maybeTriggerPushPermissionAfterKeys: answers<(source: string) => void>(),
  requestDndPermission: resolves<() => Promise<void>>(),
  requestNotificationsPermission: resolves<() => Promise<void>>(),
  syncBypassDndToNative: answers<(contacts: unknown[]) => void>(),
  syncDisplayNamesToNative: answers<(contacts: unknown[]) => void>(),
  updateBypassDndInNativeMap: answers<(address: string, tags: readonly string[] | string) => void>(),
  updateDisplayNameInNativeMap: answers<(address: string, name: string) => void>(),
});

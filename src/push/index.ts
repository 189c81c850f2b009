import { callPushes } from './callPushes';
import { pushListening } from './listening';
import { localNotifications } from './localNotifications';
import { nativeCopies } from './nativeCopies';
import { nativeUnread } from './nativeUnread';
import { pendingActions } from './pendingActions';
import { permissionPrompts } from './prompts';
import { pushedMessages } from './pushedMessages';
import { pushRegistration } from './registration';
import { taps } from './taps';

export const pushOperations = [
  callPushes,
  localNotifications,
  nativeCopies,
  nativeUnread,
  pendingActions,
  permissionPrompts,
  pushedMessages,
  pushListening,
  pushRegistration,
  taps,
] as const;

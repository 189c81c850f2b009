import { pushListening } from './listening';
import { localNotifications } from './localNotifications';
import { nativeUnread } from './nativeUnread';

export const pushOperations = [localNotifications, nativeUnread, pushListening] as const;

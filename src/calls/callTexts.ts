import { isAnonymous } from '../foundation/addresses';
import { userPart } from '../foundation/addressParts';
import { clockText } from '../foundation/clockTexts';
import type { IdentityLike } from '../nuvrartc/types';

const SECONDS_IN_HOUR = 3600;

/** Without hours up to one hour: 60:00. */
export function callDuration(seconds: number): string {
  const hours = seconds > SECONDS_IN_HOUR ? [Math.floor(seconds / SECONDS_IN_HOUR)] : [];
  const minutes = Math.floor(seconds / 60) - (hours[0] ?? 0) * 60;
  return clockText(...hours, minutes, seconds % 60);
}

export const clockTime = (at: Date): string => clockText(at.getHours(), at.getMinutes(), at.getSeconds());

/** What a nameless caller is called in the chat; null for everybody else. */
export function anonymousLabel({ displayName, uri }: Pick<IdentityLike, 'displayName' | 'uri'>): string | null {
  if (!isAnonymous(uri)) return null;
  const name = displayName.trim();
  const isAddress = [uri, userPart(uri)].some((part) => part.toLowerCase() === name.toLowerCase());
  return name && !isAddress ? name : 'Anonymous caller';
}

export interface EndedCall {
  direction: 'incoming' | 'outgoing';
  media: 'audio' | 'video';
  /** Null for a call that nobody has answered. */
  seconds: number | null;
  /** Why it ended, as the user reads it. */
  reason: string;
  anonymous: string | null;
}

/** The note that the call leaves in the chat. */
export function callNote({ anonymous, direction, media, reason, seconds }: EndedCall, at: Date): string {
  const clock = clockTime(at);
  if (seconds === null) {
    const end = `(${reason})`;
    return anonymous
      ? `${clock} - Call from "${anonymous}" terminated ${end}`
      : `${clock} - ${direction} ${media} call ended ${end}`;
  }
  const duration = callDuration(seconds);
  return anonymous
    ? `${clock} - Call from "${anonymous}" for ${duration}`
    : `${clock} - ${direction} ${media} call ended after ${duration}`;
}

const SPEAKS_FOR_ITSELF = /^payment required\b/i;
const ORDINARY = /^(?:call ended|hangup|busy|cancell?ed|no answer|terminated|bye|ok)\b/i;

/** What the user reads about an incoming call that has ended behind another screen; null for nothing. */
export function endNotice({ reason, seconds }: Pick<EndedCall, 'reason' | 'seconds'>): string | null {
  const text = reason.trim();
  if (SPEAKS_FOR_ITSELF.test(text)) return null;
  if (!ORDINARY.test(text)) return text;
  return seconds ? `Incoming call (${callDuration(seconds)})` : 'Incoming call';
}

import { givenName } from '../foundation/givenName';
import { textOf } from '../foundation/outsideInput';
import { isSameAddress } from '../contacts/conversationRows';
import type { PushPayload } from '../platform/push';

interface Announced {
  callUUID: string;
  from: string;
  name: string;
  media: 'audio' | 'video';
  /** For whom of the people who use this phone. */
  account: string;
}

/** What a push tells the app. */
export type Pushed =
  | (Announced & { event: 'call' })
  | (Announced & { event: 'invitation'; room: string })
  | { event: 'cancel'; callUUID: string }
  | PushedMessage;

export interface PushedMessage {
  event: 'message';
  id: string;
  from: string;
  name: string | null;
  content: string;
  contentType: string;
  account: string;
}

/** Null for what is no push of ours, or lacks what the app needs of it. */
export function readPush(given: unknown): Pushed | null {
  if (typeof given !== 'object' || given === null) return null;
  const payload = given as Partial<Record<keyof PushPayload | 'display_name', unknown>>;
  const text = (field: keyof typeof payload): string => textOf(payload[field]) ?? '';
  const callUUID = text('session-id').toLowerCase();
  const from = text('from_uri');
  const event = text('event');
  if (event === 'cancel') return callUUID ? { event, callUUID } : null;
  if (!from) return null;
  if (event === 'message')
    return {
      event,
      id: text('message_id'),
      from,
      name: givenName(text('from_display_name')) || givenName(text('display_name')) || null,
      content: text('content'),
      contentType: text('content_type') || 'text/plain',
      account: text('account'),
    };
  if (!callUUID) return null;
  const media = text('media-type') === 'video' ? ('video' as const) : ('audio' as const);
  const announced = { callUUID, from, name: givenName(text('from_display_name')), media };
  if (event === 'incoming_session') return { event: 'call', ...announced, account: text('account') || text('to_uri') };
  const room = text('to_uri');
  const isInvitation = event === 'incoming_conference_request' && room !== '';
  return isInvitation ? { event: 'invitation', ...announced, room, account: text('account') } : null;
}

/** Several people may use a phone, one after the other. */
export const isMeantFor = (accountId: string, { account }: { account: string }): boolean =>
  !account || isSameAddress(account, accountId);

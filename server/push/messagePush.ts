import type { WireMessage } from '../../src/nuvrartc/wire';
import type { PushData } from './Pushes';

/** What people write to each other. All else are signals between phones, and would show as bubbles. */
const written = new Set(['text/plain', 'text/html', 'application/nuvra-file-transfer', 'application/nuvra-request']);

/** What a phone is told of a message while its app may be closed. `onlyAsleep`: connected devices need no second word. */
export function messagePush(message: WireMessage): { data: PushData; onlyAsleep: boolean } | null {
  const { content_type, receiver, sender } = message;
  if (receiver === sender.uri) return null;
  const invitation = content_type === 'application/nuvra-location-sharing' ? invitationIn(message) : null;
  if (!written.has(content_type) && !invitation) return null;
  return {
    data: {
      event: 'message',
      account: receiver,
      message_id: message.message_id,
      from_uri: sender.uri,
      from_display_name: sender.display_name,
      to_uri: receiver,
      content: invitation ?? message.content,
      content_type,
    },
    onlyAsleep: invitation !== null,
  };
}

/** An invitation to meet says all that matters beside the sealed place; older clients put both into the text. */
function invitationIn({ content, metadata }: WireMessage): string | null {
  return [metadata, content].find((text) => text && actionOf(text) === 'meeting_request') ?? null;
}

function actionOf(text: string): unknown {
  try {
    return (JSON.parse(text) as { action?: unknown } | null)?.action;
  } catch {
    return null;
  }
}

import type { ChatMessage } from '../../foundation/chatMessage';

export const messagesById = (messages: readonly ChatMessage[]): ReadonlyMap<string, ChatMessage> =>
  new Map(messages.map((message) => [message._id, message]));

/** Without the pictures that stand in the bubble of their burst's first one. */
export function withoutFolded(
  messages: readonly ChatMessage[],
  groupOfImage: ReadonlyMap<string, string>,
): readonly ChatMessage[] {
  if (groupOfImage.size === 0) return messages;
  return messages.filter(({ _id }) => (groupOfImage.get(_id) ?? _id) === _id);
}

/** What has become of messages that were listed before: some may be gone. */
export function asTheyAre(listed: readonly ChatMessage[], messages: readonly ChatMessage[]): readonly ChatMessage[] {
  const ids = new Set(listed.map(({ _id }) => _id));
  return messages.filter(({ _id }) => ids.has(_id));
}

export const messagingFields = () => ({
  messagesConfirmedRead: new Set<string>(),
  /** Per sender, when the last notification was shown. */
  outgoingNotifications: {} as Record<string, number>,
  mustPlayIncomingSoundAfterSync: false,
  _conversationRemoveFloor: null as number | null,
});

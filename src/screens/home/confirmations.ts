/** What the user is asked before contacts are merged or gone for good. */

interface Question {
  title: string;
  message: string;
}

const plural = (count: number, one: string, several = `${one}s`): string => (count === 1 ? one : several);

/** The keeper's address, or nothing while it isn't known. */
export const mergeQuestion = (count: number, keeper: string): Question => ({
  title: 'Merge contacts',
  message:
    `Merge the ${count} selected contacts into one?\n\n` +
    `All addresses are combined into:\n${keeper || 'the highlighted contact'}\n\nNo messages are deleted.`,
});

export const deleteForeverQuestion = (count: number): Question => ({
  title: 'Delete forever',
  message:
    `Permanently delete ${count} ${plural(count, 'contact')} from this device?\n\n` +
    `This is final — once deleted ${plural(count, 'it', 'they')} cannot be revived or recovered.`,
});

/** Without a number of messages, nothing is said about them. */
export function deletePermanentlyQuestion(count: number, messages: number | null): Question {
  const them = plural(count, 'it', 'them');
  const fate =
    messages === null
      ? ''
      : messages === 0
        ? ` No messages are stored for ${them}.`
        : ` ${messages} ${plural(messages, 'message')} will be deleted with ${them}, on this device and on your other devices.`;
  return {
    title: 'Delete permanently',
    message: `Permanently delete ${count} ${plural(count, 'contact')}? This also removes ${them} from the server.${fate}`,
  };
}

import type { ChatBox } from './ChatBox';

/** Groups methods of the chat screen by what they do; inside, `this` is the screen. */
export const chatOperations = <Group extends object>(group: Group & ThisType<ChatBox>): Group => group;

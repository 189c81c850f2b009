import type { ReadyBox } from './ReadyBox';

/** Groups methods of the home screen; inside, `this` is the screen. */
export const homeOperations = <Group extends object>(group: Group & ThisType<ReadyBox>): Group => group;

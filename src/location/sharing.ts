import type { LocationSharingManager } from './LocationSharingManager';

/** Groups operations of the engine by what they are about; inside, `this` is the engine. */
export const sharing = <Group extends object>(group: Group & ThisType<LocationSharingManager>): Group => group;

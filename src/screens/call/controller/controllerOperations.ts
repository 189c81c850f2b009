import type { Call } from './Call';

/** Groups methods of the call controller by what they do; inside, `this` is the controller. */
export const controllerOperations = <Group extends object>(group: Group & ThisType<Call>): Group => group;

import { pushListening } from './listening';

export const pushOperations = [pushListening] as const;

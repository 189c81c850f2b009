import { preferenceSwitches } from './switches';

export const preferenceOperations = [preferenceSwitches] as const;

import { useSyncExternalStore } from 'react';
import type { Stage } from './Stage';

/** Draws its component anew whenever somebody gets louder or quieter: keep that small. */
export const useLevel = ({ levels }: Stage, id: string): number =>
  useSyncExternalStore(levels.watch, () => levels.of(id));

const SPEAKS_FROM = 0.12;

export const useIsSpeaking = ({ levels }: Stage, id: string): boolean =>
  useSyncExternalStore(levels.watch, () => levels.of(id) >= SPEAKS_FROM);

import { useSyncExternalStore } from 'react';
import type { AnyCall } from '../nuvrartc/types';
import type { CallFigures, Figures } from './gaugeFigures';

const nobody = { subscribe: () => () => undefined, read: () => null };

/** Null without a call. */
export function useFigures(
  call: AnyCall | null,
  figuresOf: (call: AnyCall) => CallFigures,
): { of: CallFigures; figures: Figures } | null {
  const of = call ? figuresOf(call) : null;
  const figures = useSyncExternalStore(of?.subscribe ?? nobody.subscribe, of?.read ?? nobody.read);
  return of && figures ? { of, figures } : null;
}

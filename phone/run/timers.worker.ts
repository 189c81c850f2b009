import { ordinaryTimers } from './timers';

export type TimerOrder = { id: number; kind: 'after' | 'every'; ms: number } | { id: number; kind: 'cancel' };

const timers = ordinaryTimers();
const running = new Map<number, number>();

onmessage = ({ data: order }: MessageEvent<TimerOrder>): void => {
  if (order.kind === 'cancel') {
    timers.cancel(running.get(order.id));
    running.delete(order.id);
    return;
  }
  const ring = (): void => {
    if (order.kind === 'after') running.delete(order.id);
    postMessage(order.id);
  };
  running.set(order.id, timers[order.kind](order.ms, ring));
};

import type { ReactElement } from 'react';
import { useNow } from './useNow';

export function Clock(): ReactElement {
  const now = useNow();
  return (
    <div className="clock">
      <time>{now.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })}</time>
      <span>{now.toLocaleDateString([], { weekday: 'long', day: 'numeric', month: 'long' })}</span>
    </div>
  );
}

import type { ReactElement } from 'react';

/** Strokes on a 24 by 24 grid. */
const shapes = {
  back: 'M15 5l-7 7 7 7',
  home: 'M4 11l8-7 8 7v9h-5v-6H9v6H4z',
  apps: 'M5 7h10v12H5zM9 7V4h10v12h-4',
  lock: 'M6 11h12v9H6zM8.5 11V8a3.5 3.5 0 017 0v3',
  rotate: 'M20 12a8 8 0 11-2.5-5.8M20 3v4h-4',
  bell: 'M6 17V11a6 6 0 0112 0v6l1.5 1.5h-15zM10 21h4',
  power: 'M12 3v9M7 6.5a8 8 0 1010 0',
};
export type IconName = keyof typeof shapes;

export const Icon = ({ name }: { name: IconName }): ReactElement => (
  <svg
    width="20"
    height="20"
    viewBox="0 0 24 24"
    fill="none"
    stroke="currentColor"
    strokeWidth="1.8"
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden="true"
  >
    <path d={shapes[name]} />
  </svg>
);

import type { ReactElement } from 'react';

export const AppIcon = ({ size }: { size: number }): ReactElement => (
  <svg className="appIcon" width={size} height={size} viewBox="0 0 64 64" aria-hidden="true">
    <defs>
      <linearGradient id="appIcon" x1="0" y1="0" x2="1" y2="1">
        <stop stopColor="#4f8ff7" />
        <stop offset="1" stopColor="#2b5fd9" />
      </linearGradient>
    </defs>
    <rect width="64" height="64" rx="15" fill="url(#appIcon)" />
    <path
      d="M20 45V21.5c0-2 2.4-3 3.8-1.5l16.4 23.2c1.4 1.5 3.8.6 3.8-1.4V19"
      fill="none"
      stroke="#fff"
      strokeWidth="6"
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  </svg>
);

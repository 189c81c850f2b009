import type { ReactElement, ReactNode } from 'react';

/** In place of the phone, when there is none to show. */
export const Notice = ({ title, children }: { title: string; children: ReactNode }): ReactElement => (
  <main className="notice" role="status">
    <h1>{title}</h1>
    <p>{children}</p>
  </main>
);

import type { ReactElement } from 'react';

/** A page of its own, which can do nothing but be read. */
export const HtmlPage = ({ html, title }: { html: string; title: string }): ReactElement => (
  <iframe
    title={title}
    srcDoc={html}
    sandbox=""
    referrerPolicy="no-referrer"
    style={{ flex: 1, width: '100%', border: 0, background: '#ffffff' }}
  />
);

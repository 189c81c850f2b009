import type { ReactElement } from 'react';
import type { QuestionProps } from './QuestionProps';
import { Sheet } from './Sheet';

/** A link as it is, a file by its name. */
const nameOf = (url: string): string => (/^https?:/i.test(url) ? url : url.slice(url.lastIndexOf('/') + 1));

export function ShareSheet({ asked, answer }: QuestionProps<'share'>): ReactElement {
  const { title, subject, message, url, urls = url ? [url] : [], filename } = asked;
  const content = [...new Set([subject, message, filename, ...urls.map(nameOf)])];
  return (
    <Sheet title={title || 'Share'} cancel={() => answer(false)}>
      <ul className="shared">
        {content.filter(Boolean).map((text) => (
          <li key={text}>{text}</li>
        ))}
      </ul>
      <button type="button" onClick={() => answer(true)}>
        Send to another app
      </button>
    </Sheet>
  );
}

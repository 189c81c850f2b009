import type { ReactElement } from 'react';
import type { QuestionProps } from './OpenQuestion';
import { Sheet } from './Sheet';

export function ShareSheet({ asked, answer }: QuestionProps<'share'>): ReactElement {
  const { title, subject, message, url, urls = url ? [url] : [], filename } = asked;
  const content = [subject, message, filename, ...urls.map((one) => one.slice(one.lastIndexOf('/') + 1))];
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

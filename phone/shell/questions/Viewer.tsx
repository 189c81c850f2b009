import type { ReactElement } from 'react';
import type { QuestionProps } from './QuestionProps';

function Content({ url, name, type }: QuestionProps<'viewer'>['asked']): ReactElement {
  if (type.startsWith('image/')) return <img src={url} alt={name} />;
  if (type.startsWith('video/')) return <video src={url} controls aria-label={name} />;
  if (type.startsWith('audio/')) return <audio src={url} controls aria-label={name} />;
  return <iframe src={url} title={name} />; // a text or a PDF, which run no scripts
}

export const Viewer = ({ asked, answer }: QuestionProps<'viewer'>): ReactElement => (
  <div className="viewer" role="dialog" aria-modal="true" aria-label={asked.name}>
    <header>
      <span>{asked.name}</span>
      <button type="button" onClick={() => answer(null)}>
        Done
      </button>
    </header>
    <Content {...asked} />
  </div>
);

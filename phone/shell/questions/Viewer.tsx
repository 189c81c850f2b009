import type { ReactElement } from 'react';
import type { QuestionProps } from './OpenQuestion';

function Content({ url, name, type }: QuestionProps<'viewer'>['asked']): ReactElement {
  if (type.startsWith('image/')) return <img src={url} alt={name} />;
  // biome-ignore lint: the user's own recordings have no captions
  if (type.startsWith('video/')) return <video src={url} controls aria-label={name} />;
  return <audio src={url} controls aria-label={name} />;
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

import type { ReactElement } from 'react';
import type { QuestionProps } from './QuestionProps';

export const AlertDialog = ({ asked, answer }: QuestionProps<'alert'>): ReactElement => (
  <>
    {asked.cancelable && <button type="button" className="beside" aria-label="Dismiss" onClick={() => answer(null)} />}
    <div className="alert" role="alertdialog" aria-modal="true" aria-label={asked.title}>
      <h2>{asked.title}</h2>
      {asked.message && <p>{asked.message}</p>}
      <div className="alertButtons">
        {asked.buttons.map(({ text, style }, place) => (
          <button key={text} type="button" data-style={style} onClick={() => answer(place)}>
            {text}
          </button>
        ))}
      </div>
    </div>
  </>
);

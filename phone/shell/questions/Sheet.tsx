import type { ReactElement, ReactNode } from 'react';

interface Props {
  title: string;
  children: ReactNode;
  /** The way out without an answer. */
  cancel(): void;
  cancelText?: string;
}

/** A sheet of the phone's own, at the lower edge above the app. */
export const Sheet = ({ title, children, cancel, cancelText = 'Cancel' }: Props): ReactElement => (
  <div className="sheet" role="dialog" aria-modal="true" aria-label={title}>
    <h2>{title}</h2>
    {children}
    <button type="button" className="quiet" onClick={cancel}>
      {cancelText}
    </button>
  </div>
);

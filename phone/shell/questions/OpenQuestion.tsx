import { type ReactElement, useEffect } from 'react';
import type { QuestionKind } from '../../questions';
import type { AppFrame } from '../AppFrame';
import { useControls, usePhoneView } from '../usePhoneView';
import { AlertDialog } from './AlertDialog';
import { CameraSheet } from './CameraSheet';
import { DocumentsSheet, LibrarySheet } from './FileSheets';
import { PermissionPrompt } from './PermissionPrompt';
import { QrSheet } from './QrSheet';
import type { QuestionProps } from './QuestionProps';
import { ShareSheet } from './ShareSheet';
import { Viewer } from './Viewer';

const drawings: { [Kind in QuestionKind]: (props: QuestionProps<Kind>) => ReactElement } = {
  alert: AlertDialog,
  permission: PermissionPrompt,
  camera: CameraSheet,
  library: LibrarySheet,
  documents: DocumentsSheet,
  share: ShareSheet,
  viewer: Viewer,
  qr: QrSheet,
};

/** The newest thing that the phone asks the person who holds it. */
export function OpenQuestion({ frame }: { frame: AppFrame }): ReactElement | null {
  const controls = useControls();
  const question = usePhoneView().questions.at(-1);
  const isAsking = question !== undefined;
  useEffect(() => {
    if (!isAsking) return;
    const field = frame.focused;
    return () => {
      // Unless the person is busy beside the phone.
      if (document.activeElement === document.body && field) goOnIn(field);
    };
  }, [frame, isAsking]);
  if (!question) return null;
  const Drawing = drawings[question.kind] as (props: QuestionProps<QuestionKind>) => ReactElement;
  return (
    <div className="question">
      <Drawing key={question.id} asked={question.asked} answer={(given) => controls.answer(question, given)} />
    </div>
  );
}

/** Where the caret was: some fields mark all of their text when they get the focus, and the next letter would replace it. */
function goOnIn(field: HTMLElement): void {
  const { selectionStart = null, selectionEnd = null } = field as Partial<HTMLInputElement>;
  field.focus();
  if (selectionStart !== null)
    setTimeout(() => (field as HTMLInputElement).setSelectionRange(selectionStart, selectionEnd));
}

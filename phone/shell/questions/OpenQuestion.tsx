import type { MouseEvent, ReactElement } from 'react';
import type { QuestionKind } from '../../questions';
import { useControls, usePhoneView } from '../usePhoneView';
import { AlertDialog } from './AlertDialog';
import { BroadcastSheet, CapturePrompt } from './CaptureSheets';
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
  capture: CapturePrompt,
  broadcast: BroadcastSheet,
};

/** The newest thing that the phone asks the person who holds it. */
export function OpenQuestion(): ReactElement | null {
  const controls = useControls();
  const question = usePhoneView().questions.at(-1);
  if (!question) return null;
  const Drawing = drawings[question.kind] as (props: QuestionProps<QuestionKind>) => ReactElement;
  return (
    <div className="question" onMouseDown={keepFocus}>
      <Drawing key={question.id} asked={question.asked} answer={(given) => controls.answer(question, given)} />
    </div>
  );
}

/** Whoever is asked while typing goes on where it was. */
function keepFocus(press: MouseEvent): void {
  if ((press.target as Element).closest('button')) press.preventDefault();
}

import type { AlertButton } from '../src/platform/app';
import type { Permission, PermissionAnswer, Rationale } from '../src/platform/permissions';
import type { MediaOptions, ShareOptions } from '../src/platform/pickers';

/** A file as the person at the phone hands it over: from the library, the camera, another app. */
export interface GivenFile {
  name: string;
  type: string;
  content: Uint8Array | Blob;
  width?: number;
  height?: number;
  /** Seconds. */
  duration?: number;
}

/** What the phone can ask the person who holds it, and what that person can answer. */
export interface Questions {
  alert: {
    asked: { title: string; message: string; buttons: Pick<AlertButton, 'text' | 'style'>[]; cancelable: boolean };
    /** The place of the button; null for a tap beside the alert. */
    answer: number | null;
  };
  permission: {
    asked: { permission: Permission; rationale: Rationale | null };
    answer: Exclude<PermissionAnswer, 'unavailable'>;
  };
  camera: { asked: MediaOptions; answer: GivenFile | null };
  library: { asked: MediaOptions; answer: GivenFile[] | null };
  documents: { asked: { type: string[]; allowMultiSelection: boolean }; answer: GivenFile[] | null };
  /** The share sheet; true when the person sent it somewhere. */
  share: { asked: ShareOptions; answer: boolean };
  /** A file shown by the phone's own viewer, until it is closed. */
  viewer: { asked: { url: string; name: string; type: string; withChooser: boolean }; answer: null };
  qr: { asked: null; answer: string | null };
  /** Android: may the app see the whole screen? */
  capture: { asked: null; answer: boolean };
  /** iOS: a sheet with one button, which starts the broadcast of the screen or stops it. True when it was pressed. */
  broadcast: { asked: { isRunning: boolean }; answer: boolean };
}

export type QuestionKind = keyof Questions;
export type QuestionOf<Kind extends QuestionKind> = { id: number; kind: Kind; asked: Questions[Kind]['asked'] };
export type Question = { [Kind in QuestionKind]: QuestionOf<Kind> }[QuestionKind];
export type AnswerTo<Kind extends QuestionKind> = Questions[Kind]['answer'];

import type { ReactElement } from 'react';
import type { Point } from '../call/video/zoom';
import type { ConferenceBoxProps } from './ConferenceProps';
import type { Stage } from './Stage';

/** Menus and dialogs, of which one is open at a time. */
export type OpenPart = 'camera' | 'routes' | 'speakers' | 'link';

/** What every part of a room's screen gets. */
export interface RoomScreen extends ConferenceBoxProps {
  /** Who is there, who is seen, and how well. */
  stage: Stage;
  /** The picture alone, without bars and buttons. */
  isFullScreen: boolean;
  toggleFullScreen(): void;
  /** Where the user has pushed the small picture of themselves. */
  mirrorPlace: Point | null;
  moveMirror(place: Point): void;
  opened: OpenPart | null;
  /** Null closes whatever is open. */
  open(part: OpenPart | null): void;
}

/** A part of the screen that has its place. An empty one takes no room. */
export type Place = (screen: RoomScreen) => ReactElement | null;

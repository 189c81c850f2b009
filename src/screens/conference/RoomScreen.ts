import type { ReactElement } from 'react';
import type { Participant } from '../../nuvrartc/types';
import type { ConferenceBoxProps } from './ConferenceProps';

/** Menus and dialogs, of which one is open at a time. */
export type OpenPart = 'camera' | 'routes' | 'speakers' | 'link';

/** What every part of a room's screen gets. */
export interface RoomScreen extends ConferenceBoxProps {
  opened: OpenPart | null;
  /** Null closes whatever is open. */
  open(part: OpenPart | null): void;
}

/** A part of the screen that has its place. An empty one takes no room. */
export type Place = (screen: RoomScreen) => ReactElement | null;
export type PersonPlace = (given: { screen: RoomScreen; participant: Participant }) => ReactElement | null;

import { createContext, useContext } from 'react';

/** What a map asks of whoever shares the user's place. */
export interface LocationSharing {
  /** Whether the track in a bubble is one that the user still feeds, from any device. */
  hasStoppableSessionForBubble(uri: string, sessionId: string, meet: boolean): boolean;
  stopLocationSharing(uri: string, options: { sessionId: string; meet: boolean; reason: 'user' }): void;
}

/** Null where nothing can be stopped. */
export const LocationSharingContext = createContext<LocationSharing | null>(null);

/** For screens that make no sense without it. */
export function useLocationSharing(): LocationSharing {
  const sharing = useContext(LocationSharingContext);
  if (!sharing)
    throw new Error(
      'useLocationSharing() must be used within a NavigationBar (LocationSharingContext.Provider) subtree.',
    );
  return sharing;
}

import type { Subscription } from './subscription';

export interface Position {
  coords: { latitude: number; longitude: number; accuracy: number | null };
  /** Milliseconds since 1970. */
  timestamp: number;
}

/** 1: the app may not know. 2: nothing was found. 3: it took too long. */
export interface PositionError extends Error {
  code: 1 | 2 | 3;
}

export interface Geolocation {
  /** `maximumAge`: an earlier position will do if it isn't older. Fails with a `PositionError`. */
  current(options: { highAccuracy: boolean; timeout: number; maximumAge: number }): Promise<Position>;
  /** Reports again and again, also while the phone lies still. Ends by itself when the app may no longer know. */
  watch(moved: (position: Position) => void, failed: (error: PositionError) => void): Subscription;
  /** iOS: what the app needs to know while it isn't in front. */
  configure?(options: { level: 'always'; backgroundUpdates: boolean }): void;
  /** iOS. Fails when the user refuses. */
  requestPermission?(): Promise<void>;
}

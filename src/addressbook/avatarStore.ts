/** Who is drawn: a contact, or as much as a screen knows of somebody. */
export interface AvatarIdentity {
  id?: string;
  remote_id?: string;
  uri?: string;
  name?: string;
  /** The picture that the phone book lends. */
  photo?: string | null;
  email?: string;
}

/** Where a contact's picture comes from. */
export interface AvatarInfo {
  source: 'pending' | 'server' | 'local';
  label: string;
  /** Milliseconds since 1970. */
  modified: number | null;
}

/** Until the store of pictures is built: nobody has one. Answers a file's address, at once. */
export const avatarPhotoFor = (_who: AvatarIdentity): string | null => null;

export const avatarInfoFor = (_who: AvatarIdentity): AvatarInfo | null => null;

/** Draws a view again whenever a picture has changed. */
export const useAvatarVersion = (): number => 0;

import { useSyncExternalStore } from 'react';
import { phone } from '../platform/phone';
import { type AvatarInfo, AvatarStore } from './avatars/AvatarStore';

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

/** The one store of this run of the app, whoever is signed in. */
export const avatarStore = new AvatarStore(() => ({
  files: phone.files,
  rootDir: `${phone.files.documents}/account_storage`,
}));

type ContactResolver = (who: AvatarIdentity) => AvatarIdentity | null;
let resolveContact: ContactResolver | null = null;

/** Finds the live contact for what a view holds: perhaps an old record, perhaps nothing but an address. */
export function setContactResolver(resolver: ContactResolver | null): void {
  resolveContact = resolver;
}

function resolved(who: AvatarIdentity): { id: string; remote_id: string } {
  let contact: AvatarIdentity | null | undefined;
  try {
    contact = resolveContact?.(who);
  } catch {} // then the record itself has to do
  const { id = '', remote_id = '' } = contact ?? who;
  return { id, remote_id };
}

/** A file's address, at once. */
export const avatarPhotoFor = (who: AvatarIdentity | null | undefined): string | null =>
  who ? avatarStore.photoFor(resolved(who)) : null;

export const avatarInfoFor = (who: AvatarIdentity | null | undefined): AvatarInfo | null =>
  who ? avatarStore.info(resolved(who)) : null;

const subscribe = (changed: () => void): (() => void) => avatarStore.subscribe(changed);
const version = (): number => avatarStore.version;

/** Draws a view again whenever a picture has changed. */
export const useAvatarVersion = (): number => useSyncExternalStore(subscribe, version);
